/*
 * Lets a user write a comment, answer another one and mention agents from a list of offers. Each
 * change of the text goes to the shared sending state, and the part before the caret is checked
 * for a mention being typed, which sets the query the offers are filtered by. Picking an offer
 * rewrites the text and puts the caret back in a layout effect once the new text is drawn. Sending
 * itself is left to the sending object.
 */
import { AgentRing, IconButton, isComposingKeyEvent, TextBox, useEscape, useImeComposition } from "@core";
import { ArrowUp, X } from "lucide-react";
import { type KeyboardEvent, useId, useLayoutEffect, useRef, useState } from "react";
import type { CrewlineAgent } from "../../../crewline";
import { insertMention, mentionQueryAt } from "./mentions";
import type { CommentSending } from "./use-comment-sending";

const MOST_OFFERS = 6;

export interface CommentComposerProps {
  sending: CommentSending;
  /** Absent until they are known. */
  agents: readonly CrewlineAgent[] | undefined;
  /** Nothing can be written before the comments are there. */
  disabled: boolean;
  autoFocus?: boolean;
}

export function CommentComposer({ sending, agents = [], disabled, autoFocus }: CommentComposerProps) {
  const { text, write, replyTo, isPosting } = sending;
  const box = useRef<HTMLTextAreaElement>(null);
  const listId = useId();
  const { composingRef, handlers } = useImeComposition();
  // Null means that no mention is being typed. An empty string is a query too: it is part of every
  // name, so the first six agents are offered.
  const [query, setQuery] = useState<string | null>(null);
  const [highlighted, setHighlighted] = useState(0);
  // Where the caret belongs after a pick, held only until the next text is drawn. Typing leaves it
  // null, so the effect then does not touch the caret.
  const caret = useRef<number | null>(null);
  const offers =
    query === null
      ? []
      : agents.filter(({ name }) => name.toLowerCase().includes(query.toLowerCase())).slice(0, MOST_OFFERS);
  const isOffering = offers.length > 0;
  useEscape(isOffering, () => setQuery(null));

  // The effect depends on the id, so a new replyTo object for the same comment does not pull the
  // focus back.
  const replyId = replyTo?.id;
  useLayoutEffect(() => {
    if (replyId) box.current?.focus();
  }, [replyId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the new text moves the caret to its end
  useLayoutEffect(() => {
    if (caret.current === null) return;
    box.current?.setSelectionRange(caret.current, caret.current);
    caret.current = null;
  }, [text]);

  const pick = (agent: CrewlineAgent | undefined) => {
    const area = box.current;
    if (!agent || !area) return;
    const next = insertMention(text, area.selectionStart, agent);
    caret.current = next.caret;
    write(next.text);
    setQuery(null);
    area.focus();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // Has to come first: an Enter that confirms an input method's word must neither send nor pick.
    if (isComposingKeyEvent(event.nativeEvent, composingRef)) return;
    // Checked before the offers, so this shortcut sends even while the list is open.
    if (event.key === "Enter" && (event.metaKey || event.ctrlKey)) {
      event.preventDefault();
      if (!isPosting) void sending.send();
      return;
    }
    if (!isOffering) return;
    const step = event.key === "ArrowDown" ? 1 : event.key === "ArrowUp" ? -1 : 0;
    // Adding the length keeps the index from going negative: with 3 offers, up from 0 gives (0 - 1
    // + 3) % 3 = 2, and down from 2 gives 0.
    if (step) setHighlighted((at) => (at + step + offers.length) % offers.length);
    else if (event.key === "Enter" || event.key === "Tab") pick(offers[highlighted]);
    else return;
    // Reached only by keys the list has used, so Enter adds no line and Tab does not leave the
    // box. Other keys returned above and keep their effect.
    event.preventDefault();
  };

  // Pressing the mouse on an offer has its default stopped, so the text box keeps focus and
  // selection until the click picks.
  return (
    <>
      {replyTo && (
        <div className="task-replying">
          <span className="grow cut">Replying to {replyTo.name}</span>
          <IconButton icon={X} size="sm" label="Cancel reply" onClick={() => sending.setReplyTo(null)} />
        </div>
      )}
      {isOffering && (
        <div id={listId} className="task-offers" role="listbox" aria-label="Mention an agent">
          {offers.map((agent, at) => (
            <button
              key={agent.id}
              type="button"
              role="option"
              id={`${listId}-${at}`}
              tabIndex={-1}
              className="row"
              aria-selected={at === highlighted}
              onMouseDown={(event) => event.preventDefault()}
              onMouseEnter={() => setHighlighted(at)}
              onClick={() => pick(agent)}
            >
              <AgentRing id={agent.id} name={agent.name} size="sm" />
              <span className="grow mono cut">{agent.name}</span>
              <span className="meta">dispatch</span>
            </button>
          ))}
        </div>
      )}
      <form
        data-keeps-draft
        className="composer bare"
        onSubmit={(event) => {
          event.preventDefault();
          void sending.send();
        }}
      >
        <TextBox
          ref={box}
          rows={3}
          aria-label="Add a comment"
          placeholder="Add a comment… @ to mention an agent · ⌘/Ctrl+Enter"
          aria-controls={isOffering ? listId : undefined}
          aria-activedescendant={isOffering ? `${listId}-${highlighted}` : undefined}
          disabled={disabled}
          autoFocus={autoFocus}
          value={text}
          onChange={({ target }) => {
            write(target.value);
            setQuery(mentionQueryAt(target.value.slice(0, target.selectionStart)));
            // The offers may be fewer now, so the highlight goes back to the first.
            setHighlighted(0);
          }}
          onKeyDown={onKeyDown}
          {...handlers}
        />
        <IconButton
          icon={ArrowUp}
          type="submit"
          className="send"
          label="Send comment"
          busy={isPosting}
          disabled={disabled || !text.trim()}
        />
      </form>
    </>
  );
}
