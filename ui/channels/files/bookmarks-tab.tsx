import { Bones, Button, EmptyState, Icon, ListStates, ShownPart, useKeptFocus } from "@core";
import { Bookmark } from "lucide-react";
import { type AskAbout, AskAgentButton, askItem } from "./ask-agent-button";
import { type ChannelBookmark, useChannelCollection } from "./channel-collection";
import { firstLinkHost } from "./channel-links";
import { formatShortDate } from "./engine-dates";
import { messageTitleLine } from "./message-title-line";
import "./files.css";

export interface BookmarksTabProps {
  slug: string;
  onJump: (messageId: string) => void;
  /** Settles when the message is no longer saved, or has to stay. */
  onRemove?: (messageId: string) => unknown;
  onAsk?: AskAbout;
}

const factsOf = ({ author_name, content, bookmarked_at }: ChannelBookmark) =>
  [author_name, firstLinkHost(content), bookmarked_at && `Saved ${formatShortDate(bookmarked_at)}`]
    .filter(Boolean)
    .join(" · ");

/** The messages of this channel that the user has saved. */
export function BookmarksTab({ slug, onJump, onRemove, onAsk }: BookmarksTabProps) {
  const loaded = useChannelCollection(slug, "bookmarks");
  const tab = useKeptFocus<HTMLDivElement>();
  const bookmarks = loaded.value ?? [];
  const remove = async (messageId: string) => {
    await onRemove?.(messageId);
    await loaded.reload();
  };
  return (
    <div ref={tab} className="scroll collection">
      <h2 className="rule">Bookmarks</h2>
      <ListStates
        loaded={loaded}
        isEmpty={bookmarks.length === 0}
        bones={<Bones label="Loading bookmarks..." />}
        empty={
          <EmptyState icon={Bookmark} title="No bookmarks" role="status">
            Bookmark messages to save them for later.
          </EmptyState>
        }
      >
        <ShownPart of={bookmarks}>
          {(bookmark) => {
            const { id, content, author_name } = bookmark;
            const title = messageTitleLine(content);
            return (
              <article key={id} className="item">
                <span className="mark">
                  <Icon icon={Bookmark} />
                </span>
                <div className="item-body">
                  <div className="item-title">{title}</div>
                  <div className="collection-acts">
                    <span className="meta grow cut">{factsOf(bookmark)}</span>
                    <Button kind="quiet" small onClick={() => onJump(id)}>
                      Jump to message
                    </Button>
                    <AskAgentButton
                      label="Ask an agent about this bookmarked message"
                      item={askItem("bookmark", title, author_name)}
                      onAsk={onAsk}
                    />
                    {onRemove && (
                      <Button kind="quiet" small onClick={() => void remove(id)}>
                        Remove
                      </Button>
                    )}
                  </div>
                </div>
              </article>
            );
          }}
        </ShownPart>
      </ListStates>
    </div>
  );
}
