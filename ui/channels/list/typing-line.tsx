/*
 * Draws one line with three dots and the names of those typing, joined by commas, and draws
 * nothing at all while the list is empty.
 */
import type { TypingUser } from "../realtime";

export interface TypingLineProps {
  users: readonly TypingUser[];
  /** Follows the names, such as " is typing…". */
  does: string;
}

export function TypingLine({ users, does }: TypingLineProps) {
  if (users.length === 0) return null;
  return (
    <div className="turn">
      <span className="dots" aria-hidden="true">
        <i />
        <i />
        <i />
      </span>
      <span className="grow cut">{users.map((user) => user.name).join(", ") + does}</span>
    </div>
  );
}
