/*
 * Starts the page: the media, anchor and theme set-up runs first, then the tree for this kind of
 * window is rendered. The schema policy is imported first because modules are evaluated in import
 * order, so it runs before the others load their code.
 */
import "./root/schema-policy";
import { createRoot } from "react-dom/client";
import { limitMediaToEngine } from "./root/media-policy";
import { moveMessageAnchorToPending } from "./root/message-anchor";
import { themeModeMirror } from "./root/stored-theme";
import { IS_POPOVER_WINDOW, WINDOW_KIND } from "./root/window-kind";
import { WindowTree } from "./root/window-tree";
import { markFirstPaint } from "./session";
import "./root/root.css";

limitMediaToEngine();
if (!IS_POPOVER_WINDOW) moveMessageAnchorToPending();
themeModeMirror();

const root = document.getElementById("root");
if (!root) throw new Error("The page has no root element");
const tree = createRoot(root);
if (WINDOW_KIND === "main") {
  markFirstPaint();
  // The screen that nearly everybody sees first loads while the session is looked up.
  void import("./shell/chat-page");
}
tree.render(<WindowTree kind={WINDOW_KIND} />);
