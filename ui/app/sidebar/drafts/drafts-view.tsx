/*
 * Shows the drafts it is given as a list of rows, or an empty state when there are none. It holds
 * no drafts itself: deleting one goes to dropDraft, and the shorter list comes back through the
 * rows prop. After that it moves the focus to a neighbouring row, so that someone on the keyboard
 * does not lose their place.
 */
import { EmptyState, Icon, IconButton, ScreenHead, useNow } from "@core";
import { Hash, Lock, MessageSquareText, PencilLine, Trash2 } from "lucide-react";
import { useRef } from "react";
import { type ChannelDraft, draftPreview, dropDraft, formatDraftAge } from "../../../channels";

export interface DraftsViewProps {
  rows: readonly ChannelDraft[];
  labelFor: (slug: string) => { label: string; dm: boolean };
  onOpen: (draft: ChannelDraft) => void;
}

/** Everything that the user has begun to write and not sent. */
export function DraftsView({ rows, labelFor, onOpen }: DraftsViewProps) {
  // One time for all rows, so their ages are counted from the same moment.
  const now = useNow(60_000);
  const screen = useRef<HTMLElement>(null);

  const remove = (draft: ChannelDraft, at: number) => {
    dropDraft(draft.key);
    // The deleted row is still on the page until React has drawn again; looking at once would find
    // its button and focus something about to go.
    requestAnimationFrame(() => {
      const left = screen.current?.querySelectorAll<HTMLElement>("[data-draft-open]") ?? [];
      // The row that moved up into the gap takes the focus, or the last one if the gap was at the
      // end: deleting place 2 of 3 leaves two rows, and min(2, 1) picks place 1. With none left
      // the index is -1, which finds nothing, so the heading gets it.
      (left[Math.min(at, left.length - 1)] ?? screen.current?.querySelector("h1"))?.focus();
    });
  };

  return (
    <main ref={screen} className="screen" aria-label="Drafts">
      <ScreenHead icon={PencilLine} title="Drafts" fit>
        <span className="head-topic grow cut">Unsent messages saved on this device</span>
      </ScreenHead>
      {rows.length === 0 ? (
        <EmptyState role="status" icon={PencilLine} title="No drafts">
          Messages you start but do not send show up here, so you can finish them later.
        </EmptyState>
      ) : (
        <ul className="drafts scroll" aria-label="Drafts">
          {rows.map((draft, at) => (
            <DraftRow
              key={draft.key}
              draft={draft}
              now={now}
              {...labelFor(draft.target.slug)}
              onOpen={() => onOpen(draft)}
              onDelete={() => remove(draft, at)}
            />
          ))}
        </ul>
      )}
    </main>
  );
}

interface DraftRowProps {
  draft: ChannelDraft;
  label: string;
  dm: boolean;
  now: number;
  onOpen: () => void;
  onDelete: () => void;
}

function DraftRow({ draft, label, dm, now, onOpen, onDelete }: DraftRowProps) {
  const { target, text, at } = draft;
  const isThread = target.kind === "thread";
  const channel = dm ? label : `#${label}`;
  // Both buttons carry this in their labels, which tells the rows apart for a screen reader:
  // "Thread in #frost", "#frost", or "Ines" without the sign for a direct message.
  const place = isThread ? `Thread in ${channel}` : channel;
  return (
    <li className="draft" data-draft-kind={target.kind}>
      <button type="button" className="item" data-draft-open="" aria-label={`Open draft: ${place}`} onClick={onOpen}>
        <span className="mark">
          <Icon icon={isThread ? MessageSquareText : dm ? Lock : Hash} />
        </span>
        <span className="item-body">
          <span className="item-line">
            <span className="item-title strong cut">{place}</span>
            <span className="item-end">{formatDraftAge(at, now)}</span>
          </span>
          <span className="draft-text cut">{draftPreview(text)}</span>
        </span>
      </button>
      <IconButton icon={Trash2} label={`Delete draft: ${place}`} tooltip="Delete draft" onClick={onDelete} />
    </li>
  );
}
