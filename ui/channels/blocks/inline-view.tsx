/*
 * Draws the small markup of a text, one element for each part that inlineParts finds. Parts nest
 * in nothing, so a flat list is enough.
 */
import { safeLinkUrl } from "@core";
import { SafeLink } from "../../agents";
import { type InlinePart, inlineParts } from "./inline-text";

function Part({ part }: { part: InlinePart }) {
  const { type, text } = part;
  if (type === "bold") return <strong>{text}</strong>;
  if (type === "code") return <code>{text}</code>;
  if (type === "struck") return <s>{text}</s>;
  // Plain parts get null as well, so they and links with a refused address both end as bare text.
  const url = type === "link" ? safeLinkUrl(part.url) : null;
  return url ? <SafeLink href={url}>{text}</SafeLink> : text;
}

export const InlineView = ({ text }: { text: string }) =>
  inlineParts(text).map((part, index) => <Part key={index} part={part} />);
