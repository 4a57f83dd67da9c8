import { Button } from "@core";

/** Ends a list that goes on with tasks which were closed long ago. */
export function ShowOlder({ count, onShow }: { count: number; onShow: (() => void) | undefined }) {
  if (count === 0) return null;
  const more = `+${count} more`;
  return (
    <p className="task-none meta">
      {onShow ? (
        <Button kind="quiet" small onClick={onShow}>
          {more}
        </Button>
      ) : (
        more
      )}
    </p>
  );
}
