import { failureText, showToast, useLatest } from "@core";
import { useEffect, useRef, useState } from "react";
import { postCrewlineComment } from "../../../crewline";
import { commentDraft, keepCommentDraft } from "./comment-drafts";
import { hasAgentMention } from "./mentions";
import type { TaskComments } from "./use-task-comments";

const FOLLOW_UP_MS = [4000, 10_000, 20_000];
/** A send that takes longer no longer holds up the next one. */
const GIVEN_UP_AFTER_MS = 15_000;

export interface PaneFailure {
  heading: string;
  message: string;
  /** What can be sent once more, and to whom it was a reply. */
  retry?: { text: string; parentId?: string };
}

export interface ReplyTarget {
  id: string;
  name: string;
}

/** What is being written under a task, and how it gets there. What is not sent stays for the next time. */
export function useCommentSending(taskId: string, comments: TaskComments) {
  const [text, setText] = useState(() => commentDraft(taskId));
  const [replyTo, setReplyTo] = useState<ReplyTarget | null>(null);
  const [isPosting, setPosting] = useState(false);
  const [failure, setFailure] = useState<PaneFailure | null>(null);
  /** The last own comment, which has to come into sight. */
  const [postedId, setPostedId] = useState<string | null>(null);
  const startedAt = useRef(0);
  const latestText = useRef(text);
  const latestComments = useLatest(comments);
  const timers = useRef<ReturnType<typeof setTimeout>[]>([]);
  useEffect(() => () => timers.current.forEach(clearTimeout), []);

  const write = (next: string) => {
    latestText.current = next;
    setText(next);
    keepCommentDraft(taskId, next);
  };

  const post = async (sent: string, parentId: string | undefined, isFromComposer: boolean): Promise<void> => {
    const body = sent.trim();
    const now = Date.now();
    if (!body || now - startedAt.current < GIVEN_UP_AFTER_MS) return;
    startedAt.current = now;
    setPosting(true);
    setFailure(null);
    try {
      const posted = await postCrewlineComment(taskId, body, { parentId });
      latestComments.current.put(posted);
      setPostedId(posted.id);
      // What was typed meanwhile is another comment.
      if (latestText.current.trim() === body) write("");
      if (isFromComposer) setReplyTo((target) => (target?.id === parentId ? null : target));
      if (hasAgentMention(body)) {
        const look = () => void latestComments.current.reload({ quiet: true });
        timers.current.push(...FOLLOW_UP_MS.map((ms) => setTimeout(look, ms)));
      }
    } catch (error) {
      const isRefused = typeof error === "object" && error !== null && "status" in error;
      setFailure({
        heading: isRefused ? "Comment failed to send — nothing was posted." : "The comment may not have been posted.",
        message: failureText(error, "Failed to add comment"),
        retry: { text: body, parentId },
      });
      if (!isRefused) void latestComments.current.reload({ quiet: true });
    } finally {
      if (startedAt.current === now) {
        startedAt.current = 0;
        setPosting(false);
      }
    }
  };

  return {
    text,
    write,
    /** Takes what can't be said any more where it was written. */
    takeOver(why: string, words: string) {
      write([latestText.current.trimEnd(), words].filter(Boolean).join("\n\n"));
      showToast(`${why} Your text is in the comment box.`);
    },
    replyTo,
    setReplyTo,
    isPosting,
    postedId,
    failure,
    /** Does one of the pane's other things. Why it did not work stands there until the next one; false then. */
    async attempt(what: string, action: () => Promise<unknown>): Promise<boolean> {
      setFailure((shown) => (shown?.retry ? shown : null));
      try {
        await action();
        return true;
      } catch (error) {
        const message = error instanceof Error && error.message ? `${what}: ${error.message}` : what;
        setFailure({ heading: "Action failed.", message });
        return false;
      }
    },
    dismiss: () => setFailure(null),
    send: () => post(text, replyTo?.id, true),
    /** Stands by itself, whatever is being answered. */
    sendAlone: (alone: string) => post(alone, undefined, false),
    retry: () => failure?.retry && post(failure.retry.text, failure.retry.parentId, false),
  };
}

export type CommentSending = ReturnType<typeof useCommentSending>;
