/*
 * Draws the pins, bookmarks and files of a channel for the older skin. Each of the three loads its
 * collection by slug, hands the loading state to `ListStates` and draws its rows inside the same
 * scrolling frame. Pins and bookmarks share one card, while files form a grid of links. Pins and
 * files load with a third value that follows changes in the channel; bookmarks go without one.
 */
import { Bones, EmptyState, Icon, ListStates, LoadedImage, ShownPart } from "@core";
import { Bookmark, FileText, Folder, type LucideIcon, Pin } from "lucide-react";
import type { ReactNode } from "react";
import { useSpentBefore } from "../../agents";
import { fileDisplayName, formatShortDate, isPictureType, messagesWithFiles, useChannelCollection } from "../files";
import { attachmentUrl, SaidText } from "../message-row";
import { PinnedMessageBody } from "../pins";
import type { ChannelMessage } from "../record";

/**
 * What pins and bookmarks have in common; the body of the message comes in as children.
 */
interface CardProps {
  icon: LucideIcon;
  author: string;
  /**
   * Passed as it is in the record; the card does the formatting.
   */
  date: string;
  /**
   * The finished line under the message, with any date in it already formatted by the caller.
   */
  note: string;
  children: ReactNode;
}

const Card = ({ icon, author, date, note, children }: CardProps) => (
  <article className="item">
    <span className="mark">
      <Icon icon={icon} />
    </span>
    <div className="item-body">
      <div className="msg-head">
        <span className="author">{author}</span>
        <time className="meta">{formatShortDate(date)}</time>
      </div>
      {children}
      <div className="meta">{note}</div>
    </div>
  </article>
);

const Frame = ({ children }: { children: ReactNode }) => <div className="scroll">{children}</div>;

export function ClassicPins({ slug, version }: { slug: string; version: number }) {
  // `version` is what ties the list to changes: when the caller raises it, the pins are due to be
  // loaded again.
  const loaded = useChannelCollection(slug, "pins", version);
  // Empty while nothing is loaded too, so `isEmpty` alone cannot tell "none" from "not yet".
  // `ListStates` gets `loaded` beside it for that.
  const pins = loaded.value ?? [];
  // Takes the loaded value and not `pins`, whose fallback `[]` would be a new array on each
  // render. Results are looked up by the pin object itself and not by its id, so the rows must use
  // the same objects, not copies.
  const spent = useSpentBefore(loaded.value);
  return (
    <Frame>
      <ListStates
        loaded={loaded}
        isEmpty={pins.length === 0}
        bones={<Bones shape="messages" />}
        empty={
          <EmptyState icon={Pin} title="No pinned messages">
            Pin important messages for quick access
          </EmptyState>
        }
      >
        <ShownPart of={pins}>
          {(pin) => (
            <Card
              key={pin.id}
              icon={Pin}
              author={pin.author_name}
              date={pin.created_at}
              note={`Pinned by ${pin.pinned_by_name}`}
            >
              <PinnedMessageBody pin={pin} spent={spent.get(pin)} />
            </Card>
          )}
        </ShownPart>
      </ListStates>
    </Frame>
  );
}

/**
 * Works like the pins above, but the body goes through `SaidText`, which has to be told whether an
 * agent wrote it.
 */
export function ClassicBookmarks({ slug }: { slug: string }) {
  const loaded = useChannelCollection(slug, "bookmarks");
  const bookmarks = loaded.value ?? [];
  const spent = useSpentBefore(loaded.value);
  return (
    <Frame>
      <ListStates
        loaded={loaded}
        isEmpty={bookmarks.length === 0}
        bones={<Bones shape="messages" />}
        empty={
          <EmptyState icon={Bookmark} title="No bookmarks">
            Bookmark messages to save them for later
          </EmptyState>
        }
      >
        <ShownPart of={bookmarks}>
          {(bookmark) => (
            <Card
              key={bookmark.id}
              icon={Bookmark}
              author={bookmark.author_name}
              date={bookmark.created_at}
              note={`Bookmarked ${formatShortDate(bookmark.bookmarked_at)}`}
            >
              <SaidText
                content={bookmark.content}
                isAgent={bookmark.author_type === "agent"}
                spent={spent.get(bookmark)}
              />
            </Card>
          )}
        </ShownPart>
      </ListStates>
    </Frame>
  );
}

export function ClassicFiles({ slug, messages }: { slug: string; messages: readonly ChannelMessage[] }) {
  // The value derived from the messages stands where pins pass their version, so a message with a
  // file can bring a new load while other talk need not.
  const loaded = useChannelCollection(slug, "files", messagesWithFiles(messages));
  const files = loaded.value ?? [];
  // No `bones` are given here, unlike in the two lists above.
  return (
    <Frame>
      <ListStates
        loaded={loaded}
        isEmpty={files.length === 0}
        empty={
          <EmptyState icon={Folder} title="No shared files">
            Files shared in this channel will appear here
          </EmptyState>
        }
      >
        <div className="media-grid">
          <ShownPart of={files}>
            {(file) => {
              // One address serves as both link and picture source. The size below it is in units
              // of 1024 bytes, rounded: 200000 bytes read "195KB", and a missing size counts as 0
              // and reads "0KB".
              const address = attachmentUrl(file.id);
              return (
                <div key={file.id} className="media-tile">
                  <a href={address} target="_blank" rel="noopener noreferrer">
                    {isPictureType(file.file_type) ? (
                      <LoadedImage src={address} alt="" loading="lazy" />
                    ) : (
                      <span className="media-sign">
                        <Icon icon={FileText} size="lg" />
                      </span>
                    )}
                    <span className="cut strong">{fileDisplayName(file)}</span>
                    <span className="cut">{`${((file.file_size ?? 0) / 1024).toFixed(0)}KB · ${file.uploader_name}`}</span>
                  </a>
                </div>
              );
            }}
          </ShownPart>
        </div>
      </ListStates>
    </Frame>
  );
}
