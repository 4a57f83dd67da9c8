/*
 * Holds the two messages that the task pane shows at its foot: a failed action, with a retry where
 * one is possible, and a refresh that keeps failing. Neither keeps state of its own.
 */
import { Button } from "@core";
import type { CommentSending } from "../comments/use-comment-sending";

/** What went wrong in the pane. It stays until somebody has seen it. */
export function PaneFailureNote({ sending }: { sending: CommentSending }) {
  const { failure, isPosting, retry, dismiss } = sending;
  // The promise about the preserved text and the Retry button both depend on `failure.retry`; a
  // failure without it can only be dismissed.
  if (!failure) return null;
  return (
    <section className="task-failure" role="alert">
      <p>
        <b>{failure.heading}</b>
      </p>
      <p>{failure.message}</p>
      {failure.retry && <p>Your text is preserved in the composer below.</p>}
      <div className="acts">
        {failure.retry && (
          <Button small busy={isPosting} onClick={() => void retry()}>
            Retry
          </Button>
        )}
        <Button kind="quiet" small onClick={dismiss}>
          Dismiss
        </Button>
      </div>
    </section>
  );
}

/** Said once two reads in a row have failed. */
export function RefreshWarning({ failures, canWrite }: { failures: number; canWrite: boolean }) {
  // One failed read is passed over: 0 and 1 show nothing, 2 shows "2×" or "2x".
  if (failures < 2) return null;
  return (
    <p className="task-words tone-attention" role="status">
      {canWrite
        ? `Live refresh is failing (${failures}×) — new comments may not appear. Check your connection; retrying every 12s.`
        : `Live refresh is failing (${failures}x). Retrying every 12s.`}
    </p>
  );
}
