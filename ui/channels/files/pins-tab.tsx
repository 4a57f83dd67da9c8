import { Bones, Button, EmptyState, Icon, ListStates, useKeptFocus, useShownPart } from "@core";
import { Pin } from "lucide-react";
import { useSpentBefore } from "../../agents";
import { PinnedMessageBody } from "../pins/pinned-message-body";
import { type AskAbout, AskAgentButton, askItem } from "./ask-agent-button";
import { useChannelCollection } from "./channel-collection";
import { formatShortDate } from "./engine-dates";
import { messageTitleLine } from "./message-title-line";
import "./files.css";

export interface PinsTabProps {
  slug: string;
  /** Another number reads the pins again. */
  version: number;
  onJump: (messageId: string) => void;
  /** Given to members. */
  onUnpin?: (messageId: string) => unknown;
  onAsk?: AskAbout;
}

/** The messages that this channel has pinned. */
export function PinsTab({ slug, version, onJump, onUnpin, onAsk }: PinsTabProps) {
  const loaded = useChannelCollection(slug, "pins", version);
  const tab = useKeptFocus<HTMLDivElement>();
  const pins = loaded.value ?? [];
  const spent = useSpentBefore(loaded.value);
  const { shown, end } = useShownPart(pins.length);
  const unpin = async (messageId: string) => {
    await onUnpin?.(messageId);
    // Also after a refusal: somebody else may have unpinned it.
    await loaded.reload();
  };
  return (
    <div ref={tab} className="scroll collection">
      <h2 className="rule">Pins</h2>
      <ListStates
        loaded={loaded}
        isEmpty={pins.length === 0}
        bones={<Bones shape="messages" label="Loading pins..." />}
        empty={
          <EmptyState icon={Pin} title="No pinned messages" role="status">
            Pin important messages for quick access.
          </EmptyState>
        }
      >
        {pins.slice(0, shown).map((pin) => (
          <article key={pin.id} className="item">
            <span className="mark">
              <Icon icon={Pin} />
            </span>
            <div className="item-body">
              <div className="msg-head">
                <span className="author cut">{pin.author_name}</span>
                <time className="meta">{formatShortDate(pin.created_at)}</time>
              </div>
              <PinnedMessageBody pin={pin} spent={spent.get(pin)} />
              <footer className="collection-acts">
                <span className="meta grow cut">Pinned by {pin.pinned_by_name}</span>
                <Button kind="quiet" small onClick={() => onJump(pin.id)}>
                  Jump to message
                </Button>
                <AskAgentButton
                  label="Ask an agent about this pinned message"
                  item={askItem("pin", messageTitleLine(pin.content), pin.author_name)}
                  onAsk={onAsk}
                />
                {onUnpin && (
                  <Button kind="quiet" small onClick={() => void unpin(pin.id)}>
                    Unpin
                  </Button>
                )}
              </footer>
            </div>
          </article>
        ))}
        {end}
      </ListStates>
    </div>
  );
}
