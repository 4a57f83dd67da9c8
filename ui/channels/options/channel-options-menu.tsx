/*
 * Draws the channel's options as a popover that also holds the notification levels as radio items.
 * ChannelOptionsMenu owns the button and the open state, and mounts OpenMenu only while the menu
 * is open, so the copied mark and the key handling start afresh with each opening. OpenMenu merges
 * the two item lists into one array and renders every entry from it, and a single select function
 * decides which entries close the popover.
 */
import {
  FocusTrapDialog,
  Icon,
  IconButton,
  type MenuItem,
  mergeClassNames,
  OverlayLayer,
  useCopied,
  useMenuButton,
  useOverlayPosition,
} from "@core";
import { Check, Ellipsis } from "lucide-react";
import { Fragment, isValidElement, useRef } from "react";
import { useToolbarRovingFocus } from "../message-actions/use-toolbar-roving-focus";
import { type ChannelOptionsProps, type CopiedPart, channelOptionsItems } from "./channel-options";
import { notificationLevelItems, PLAIN_LEVEL_OPTIONS } from "./notification-level";
import { useNotificationLevel } from "./use-notification-level";
import "../message-actions/message-actions.css";

const COPIED_LABELS: Record<CopiedPart, string> = { name: "Copied name", link: "Copied link" };

/** The classic look's menu of the channel on screen, with its notifications in the same list. */
export function ChannelOptionsMenu(props: ChannelOptionsProps) {
  const { button, menu } = useMenuButton();
  return (
    <>
      <IconButton icon={Ellipsis} label="Channel options" {...button} />
      {menu && (
        <OverlayLayer kind="popover" {...menu}>
          <OpenMenu {...props} {...menu} />
        </OverlayLayer>
      )}
    </>
  );
}

/** Copying and choosing a level leave it open, so that both can be seen. */
function OpenMenu(props: ChannelOptionsProps & { anchor: HTMLElement; onClose: () => void }) {
  // The anchor and onClose come from the `menu` half of useMenuButton, spread in by
  // ChannelOptionsMenu, and are not part of the channel options themselves.
  const { channel, anchor, onClose } = props;
  const box = useRef<HTMLDivElement>(null);
  const { style } = useOverlayPosition(box, anchor, { placement: "bottom-end", gap: 4 });
  const { toolbarRef, ...keys } = useToolbarRovingFocus<HTMLDivElement>();
  // Has to live here and not in ChannelOptionsMenu, because the rows that show the copied text are
  // rendered by this component.
  const { copied, copy } = useCopied<CopiedPart>();
  const { level, choose } = useNotificationLevel(channel.slug);

  // Only the label and icon of the row copied last are swapped. Its key and onSelect stay, so it
  // can be pressed again and React keeps the same button. After "copy-link" succeeds, that row
  // reads "Copied link" with a check while "Copy name" is unchanged.
  const options = channelOptionsItems({ ...props, copy }).map((item): MenuItem => {
    const part = item.key === "copy-name" ? "name" : item.key === "copy-link" ? "link" : undefined;
    return part && part === copied ? { ...item, label: COPIED_LABELS[part], icon: Check } : item;
  });
  // The shared items put a caption on the first level alone. Here that caption gets a shorter
  // text, and its presence also decides the separator, so one rule is drawn above the whole group
  // and none between the levels.
  const levels = notificationLevelItems(level, choose, PLAIN_LEVEL_OPTIONS).map((item) => ({
    ...item,
    captionBefore: item.captionBefore && "Notifications",
    separatorBefore: item.captionBefore !== undefined,
  }));
  // Index 3 relies on channelOptionsItems beginning with details, copy-name and copy-link. The
  // levels land after those and before settings and leave; in a direct conversation, which has
  // just those three, they come last. An entry added to the front of that list means changing this
  // number.
  const items = options.toSpliced(3, 0, ...levels);
  const select = ({ key, role, onSelect }: MenuItem) => {
    // Closing comes before the action, so the popover has been told to close by the time the
    // details, the settings or the question about leaving appear.
    if (role !== "menuitemradio" && !key.startsWith("copy-")) onClose();
    onSelect?.();
  };

  return (
    <FocusTrapDialog
      ref={box}
      role="dialog"
      aria-label="Channel options"
      className="row-popover"
      style={style}
      onEscapeKeyDown={onClose}
    >
      <div ref={toolbarRef} role="menu" aria-label="Channel options" className="tq-menu" {...keys}>
        {items.map((item) => (
          <Fragment key={item.key}>
            {item.separatorBefore && <hr className="tq-menu-sep" />}
            {item.captionBefore && <div className="tq-menu-caption">{item.captionBefore}</div>}
            {/* biome-ignore lint/a11y/useAriaPropsSupportedByRole: set for checkable roles only */}
            <button
              type="button"
              role={item.role ?? "menuitem"}
              aria-checked={item.role && item.checked}
              className={mergeClassNames("tq-menu-item", item.danger && "danger")}
              onClick={() => select(item)}
            >
              {item.icon && !isValidElement(item.icon) && <Icon icon={item.icon} />}
              <span className="tq-menu-label">{item.label}</span>
              {item.checked && <Icon icon={Check} className="tq-menu-check" />}
            </button>
          </Fragment>
        ))}
      </div>
    </FocusTrapDialog>
  );
}
