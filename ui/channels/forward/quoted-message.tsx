import { Clamp } from "@core";
import "./forward.css";

/** The beginning of the message that a dialog is about. */
export const QuotedMessage = ({ author, children }: { author?: string; children: string }) => (
  <blockquote className="dialog-words quoted-message">
    {author && <b>{author}</b>}
    <Clamp>{children}</Clamp>
  </blockquote>
);
