import { Avatar, Count, mergeClassNames, messageDateTimeLabel, messageTimeLabel, useMessageLabels } from "@core";
import { memo, type RefObject } from "react";
import type { DirectMessage } from "../../channels";
import { directMessageName } from "../shell/model/channel-lists";
import { dmRowDateText, dmRowId } from "./dm-rows";
import type { DmPreview } from "./use-dm-previews";

export interface DmRowProps {
  dm: DirectMessage;
  unread: number;
  selected: boolean;
  /** The keyboard is on it. */
  highlighted: boolean;
  preview: DmPreview | undefined;
  /** The day from which the dates are told: the next one draws the row again. */
  today: string;
  /** The page's latest, in a box that stays the same: a row is not drawn again for it. */
  open: RefObject<(dm: DirectMessage) => void>;
}

/** Drawn again only when something about this one conversation changes. */
export const DmRow = memo(function DmRow({ dm, unread, selected, highlighted, preview, open }: DmRowProps) {
  const { id, peer_id, peer_avatar, last_message_at } = dm;
  const name = directMessageName(dm);
  useMessageLabels();
  return (
    // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the list has the keyboard
    <div
      id={dmRowId(id)}
      role="option"
      className={mergeClassNames("item dm", unread > 0 && "unread", highlighted && "highlighted")}
      aria-selected={selected}
      onClick={() => open.current(dm)}
    >
      <Avatar id={peer_id || id} name={name} image={peer_avatar} />
      <div className="item-body">
        <div className="item-line">
          <span className="item-title cut">{name}</span>
          <time className="item-end" title={last_message_at ? messageDateTimeLabel(last_message_at) : undefined}>
            {dmRowDateText(last_message_at, messageTimeLabel, new Date())}
          </time>
        </div>
        <div className="item-line">
          <span className="dm-preview grow cut">
            {preview?.mine && "You: "}
            {preview?.text}
          </span>
          <Count value={unread} role="img" aria-label={`${unread} unread`} />
        </div>
      </div>
    </div>
  );
});
