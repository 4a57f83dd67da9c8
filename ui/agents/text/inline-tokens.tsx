/*
 * Finds the tokens in a paragraph's plain strings and draws each as a mention, button, chip or
 * card. `renderInlineTokens` walks the children and splits strings, `token` picks the component by
 * the first letters, and the components take known channels, artifacts and handlers from the
 * message context. What cannot be resolved there stays as the text that was written.
 */
import { openPlace, parseMessageAnchor, readPlaceLink } from "@core";
import { Fragment, type ReactNode } from "react";
import { ArtifactCard } from "../artifacts";
import { WorkObjectEmbed } from "../work-objects";
import { looksLikeChannelSlug } from "./channel-slug";
import { parseWorkObjectLink } from "./link-policy";
import { useMessageContext } from "./message-context";
import { TaskChip } from "./task-chip";

/** A channel, or a message in it as "Copy link" names it. */
const TOKENS =
  /(\bqor:\/\/[\w%/-]*[\w%-]|@[\w-]+|#[a-z0-9][a-z0-9-]*(?:\/(?=[\w-]*\d)[\w-]{12,})?|\bTASK-\d+\b|\[artifact:[\w-]+\])/;
const ALL_MEMBERS = /^@(?:channel|here|everyone)$/i;

function ChannelLink({ text }: { text: string }) {
  const { knownChannelSlugs } = useMessageContext();
  const message = parseMessageAnchor(text);
  const name = message?.slug ?? text.slice(1);
  // Without known channels the form of the name decides: "#123" stays text, "#dev" becomes a
  // button.
  if (!looksLikeChannelSlug(name, knownChannelSlugs)) return text;
  return (
    <button
      type="button"
      className="text-link"
      title={message ? `Go to the message in #${name}` : `Go to #${name}`}
      onClick={() => openPlace({ kind: "channel", slug: name, messageId: message?.messageId })}
    >
      {message ? `Message in #${name}` : text}
    </button>
  );
}

/** A link of this program that somebody has pasted as it was copied. */
function OwnLink({ link }: { link: string }) {
  const { onTaskOpen } = useMessageContext();
  const work = parseWorkObjectLink(link);
  // Work objects are tried before places; a link that is neither stays as written.
  if (work) return <WorkObjectEmbed refId={work} onTaskOpen={onTaskOpen} />;
  const place = readPlaceLink(link);
  if (!place) return link;
  return (
    <button type="button" className="text-link" title={link} onClick={() => openPlace(place)}>
      {linkWords(place)}
    </button>
  );
}

function linkWords(place: NonNullable<ReturnType<typeof readPlaceLink>>): string {
  if (place.kind === "mission") return "Mission";
  if (place.kind === "conversation") return `${place.messageId ? "Message" : "Conversation"} with @${place.slug}`;
  // A place may name both a message and a thread; the message then gives the words.
  if (place.messageId) return `Message in #${place.slug}`;
  return place.threadRootId ? `Thread in #${place.slug}` : `#${place.slug}`;
}

function TaskKey({ taskKey }: { taskKey: string }) {
  const { onTaskOpen } = useMessageContext();
  // Without a handler a chip would lead nowhere, so the key stays plain text.
  return onTaskOpen ? <TaskChip taskKey={taskKey} onTaskOpen={onTaskOpen} /> : taskKey;
}

function ArtifactPlace({ text }: { text: string }) {
  const { artifacts, onOpenArtifact } = useMessageContext();
  // Takes the id from between the prefix and the closing bracket: "[artifact:a1]" gives "a1".
  const artifact = artifacts.get(text.slice("[artifact:".length, -1));
  return artifact ? <ArtifactCard artifact={artifact} onOpen={() => onOpenArtifact?.(artifact)} /> : text;
}

function token(text: string): ReactNode {
  if (text.startsWith("@")) return <span className={ALL_MEMBERS.test(text) ? "mention all" : "mention"}>{text}</span>;
  if (text.startsWith("qor:")) return <OwnLink link={text} />;
  if (text.startsWith("#")) return <ChannelLink text={text} />;
  // The pattern leaves two kinds here, "TASK-" and "[artifact:", so one letter tells them apart.
  return text.startsWith("T") ? <TaskKey taskKey={text} /> : <ArtifactPlace text={text} />;
}

/** Turns links, mentions, channels, task keys and artifacts in a paragraph's own text into what they stand for. */
export function renderInlineTokens(children: ReactNode): ReactNode {
  // Lists are walked to any depth, each child in a keyed fragment.
  if (Array.isArray(children)) {
    return children.map((child, index) => <Fragment key={index}>{renderInlineTokens(child)}</Fragment>);
  }
  // Elements are returned untouched, so text inside a nested link or code is not searched from
  // here.
  if (typeof children !== "string") return children;
  // With a group in the pattern every second part is a token.
  const parts = children.split(TOKENS);
  // "see #dev now" splits into "see ", "#dev" and " now", with the token at index 1. This holds
  // while the pattern has exactly one capturing group; a second would shift the places. A single
  // part means that no token was found, and the string is returned as it is.
  return parts.length === 1
    ? children
    : parts.map((part, index) => <Fragment key={index}>{index % 2 ? token(part) : part}</Fragment>);
}
