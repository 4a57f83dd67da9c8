import { writeFile } from "node:fs/promises";
import { messageOf } from "../../shared/message-of";
import { type ContextMenuTarget, desktop, type MenuItem } from "../../shell";
import { downloadUrl } from "../egress/egress";
import { log } from "../egress/log";
import { openExternalGuarded } from "../links/external-link-guard";
import { isWebUrl } from "../store/app-settings";
import { decodeInlineImage } from "./context-menu-inline-image";

const separator: MenuItem = { type: "separator" };

/** One right-click menu for every page that the application shows, built from what lies under the pointer. */
export function setupContextMenu(): void {
  desktop().onContextMenu((target) => {
    // The developer tools bring a menu of their own.
    if (target.page.address().startsWith("devtools://")) return;
    const items = contextMenuItems(target);
    const { x, y } = target;
    if (items.length > 0) desktop().popupMenu(items, { window: owningWindow(target), x, y });
  });
}

const owningWindow = (target: ContextMenuTarget) => target.window ?? desktop().focusedWindow();

export function contextMenuItems(target: ContextMenuTarget): MenuItem[] {
  const groups = [imageItems(target), linkItems(target), textItems(target)].filter((group) => group.length > 0);
  return groups.flatMap((group, index) => (index === 0 ? group : [separator, ...group]));
}

function imageItems(target: ContextMenuTarget): MenuItem[] {
  const { mediaType, srcUrl, page, x, y } = target;
  if (mediaType !== "image" || !srcUrl) return [];
  return [
    { label: "Copy Image", click: () => desktop().copyImageAt(page, x, y) },
    { label: "Save Image As…", click: () => void saveImage(target) },
    { label: "Copy Image Address", click: () => desktop().writeClipboardText(srcUrl) },
  ];
}

function linkItems({ linkUrl, linkText }: ContextMenuTarget): MenuItem[] {
  if (!linkUrl) return [];
  const open = { label: "Open Link in Browser", click: () => void openExternalGuarded(linkUrl, linkText) };
  const copy = { label: "Copy Link", click: () => desktop().writeClipboardText(linkUrl) };
  return isWebUrl(linkUrl) ? [open, copy] : [copy];
}

function textItems({ isEditable, editFlags, selectionText }: ContextMenuTarget): MenuItem[] {
  if (isEditable)
    return [
      { role: "cut", enabled: editFlags.canCut },
      { role: "copy", enabled: editFlags.canCopy },
      { role: "paste", enabled: editFlags.canPaste },
      separator,
      { role: "selectAll" },
    ];
  return selectionText.trim() ? [{ role: "copy" }, separator, { role: "selectAll" }] : [];
}

async function saveImage(target: ContextMenuTarget): Promise<void> {
  try {
    if (!/^data:/i.test(target.srcUrl)) {
      // The browser's own download asks where to save.
      downloadUrl(target.page, target.srcUrl, target.altText);
      return;
    }
    const image = decodeInlineImage(target.srcUrl);
    if (!image) return;
    const { bytes, extension } = image;
    const filters = [
      { name: "Image", extensions: [extension] },
      { name: "All Files", extensions: ["*"] },
    ];
    const path = await desktop().showSaveDialog({ defaultPath: `image.${extension}`, filters }, owningWindow(target));
    if (path) await writeFile(path, bytes);
  } catch (error) {
    log.error("[qor-desktop] Save image failed:", messageOf(error));
  }
}
