import "./root/early-session";
import {
  afterSessionLoad,
  bridge,
  fetchLateParts,
  getAuthVerifiedAt,
  keepEarlyChannelEvents,
  markFirstPaint,
  restCaret,
  runWhenVisibleAfter,
  writeOnFramePress,
} from "@core";
import { createRoot } from "react-dom/client";
import { limitMediaToEngine } from "./root/media-policy";
import { moveMessageAnchorToPending } from "./root/message-anchor";
import { refuseHugePictures } from "./root/refuse-huge-pictures";
import { ChatPage } from "./root/routes";
import { askForMainScreen } from "./root/startup-gate";
import { applyStoredTheme, themeModeMirror } from "./root/stored-theme";
import { IS_POPOVER_WINDOW, WINDOW_KIND } from "./root/window-kind";
import { WindowTree } from "./root/window-tree";
import { followPage } from "./shell/model/page-trace";

/** By then the first screen stands, unless the machine is slow: and then it has no quiet moments. */
const SETTLED_MS = 1000;

limitMediaToEngine();
refuseHugePictures();
restCaret();
writeOnFramePress();
if (!IS_POPOVER_WINDOW) moveMessageAnchorToPending();
themeModeMirror();
// A chat beside a tool stays open while its user chooses other colours in the main window.
if (WINDOW_KIND !== "main") window.addEventListener("storage", applyStoredTheme);

const root = document.getElementById("root");
if (!root) throw new Error("The page has no root element");
const tree = createRoot(root);
if (WINDOW_KIND === "main") {
  followPage();
  // The redirect from the bare address would otherwise take the place of the link that the program was started with.
  if (/^#?\/?$/.test(window.location.hash)) window.location.replace("#/chat");
  markFirstPaint();
  // The host may still hold the channel that the document before this one showed.
  void bridge()?.setActiveChannel?.(null);
  keepEarlyChannelEvents();
  afterSessionLoad(askForMainScreen);
  // The main screen loads while the session is looked up. Before the first sign-in the card comes alone.
  if (getAuthVerifiedAt()) ChatPage.fetch().catch(() => undefined);
  runWhenVisibleAfter(fetchLateParts, SETTLED_MS, document);
}
tree.render(<WindowTree kind={WINDOW_KIND} />);
