/*
 * Draws one channel of the directory as a list item, with its name, description, counts, an
 * optional note and the actions the user may take. It holds no state: what it shows comes from its
 * props, apart from the admin check, and each click goes back to the parent through a callback.
 * Whether the channel is joined decides between Open and Join, and together with the admin check
 * whether agents can be added.
 */
import { Button, Clamp, Icon, isUserAdmin, StateLabel, Tooltip } from "@core";
import { Bot, Check, Compass, Hash } from "lucide-react";
import type { DirectoryChannel } from "./channel-directory-client";
import { channelCountsLine } from "./channel-directory-rules";
import type { RowNote } from "./row-note";
import { RowNoteLine } from "./row-note-line";

export interface ChannelDirectoryRowProps {
  /** `joined` also when the user has just joined. */
  channel: DirectoryChannel;
  /**
   * Undefined while there is nothing to tell about this channel.
   */
  note: RowNote | undefined;
  /** Whether the right to add agents is being looked up. */
  checking: boolean;
  onOpen: () => void;
  onJoin: () => void;
  onAddAgent: () => void;
  onAsk: () => void;
}

/**
 * The callbacks are gathered in `does`, which keeps them apart from the data that is drawn.
 */
export function ChannelDirectoryRow({ channel, note, checking, ...does }: ChannelDirectoryRowProps) {
  const { name, description, joined } = channel;
  // Membership or being an admin is enough to offer the action. This only shapes the button; the
  // parent's handler still looks up the right when it is clicked.
  const mayAdd = joined || isUserAdmin();
  // Built once because it is placed either bare or inside a tooltip. Without the right, the button
  // gets `aria-disabled` and no click handler instead of `disabled`, so it can still take focus
  // and the tooltip can explain what is needed.
  const addAgent = (
    <Button
      kind="quiet"
      small
      icon={Bot}
      busy={checking}
      aria-label={`Add an agent to ${name}`}
      aria-disabled={!mayAdd || checking || undefined}
      className={mayAdd ? undefined : "off"}
      onClick={mayAdd ? does.onAddAgent : undefined}
    >
      Add an agent
    </Button>
  );
  return (
    <li className="item listed">
      <span className="mark">
        <Icon icon={Hash} />
      </span>
      <div className="item-body">
        <div className="item-line">
          <h2 className="cut" title={name}>
            {name}
          </h2>
          {joined && (
            <StateLabel icon={Check} tone="ok">
              Joined
            </StateLabel>
          )}
        </div>
        <Clamp as="p" className="listed-about">
          {description || "No description"}
        </Clamp>
        <RowNoteLine note={note} />
        <div className="listed-foot">
          <span className="meta">{channelCountsLine(channel)}</span>
          <span className="acts offered">
            {mayAdd ? (
              addAgent
            ) : (
              <Tooltip label="Join this channel first. Only channel admins can add agents.">{addAgent}</Tooltip>
            )}
            <Button kind="quiet" small icon={Compass} aria-label={`Ask agent about ${name}`} onClick={does.onAsk}>
              Ask agent about this channel
            </Button>
          </span>
        </div>
      </div>
      {joined ? (
        <Button aria-label={`Open ${name}`} onClick={does.onOpen}>
          Open
        </Button>
      ) : (
        <Button aria-label={`Join ${name}`} onClick={does.onJoin}>
          Join
        </Button>
      )}
    </li>
  );
}
