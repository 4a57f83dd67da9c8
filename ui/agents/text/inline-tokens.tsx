import { openPlace } from "@core";
import { Fragment, type ReactNode } from "react";
import { ArtifactCard } from "../artifacts";
import { looksLikeChannelSlug } from "./channel-slug";
import { useMessageContext } from "./message-context";
import { TaskChip } from "./task-chip";

const TOKENS = /(@[\w-]+|#[a-z0-9][a-z0-9-]*|\bTASK-\d+\b|\[artifact:[\w-]+\])/;
const ALL_MEMBERS = /^@(?:channel|here|everyone)$/i;

function ChannelLink({ name }: { name: string }) {
  const { knownChannelSlugs } = useMessageContext();
  if (!looksLikeChannelSlug(name, knownChannelSlugs)) return `#${name}`;
  return (
    <button
      type="button"
      className="text-link"
      title={`Go to #${name}`}
      onClick={() => openPlace({ kind: "channel", slug: name })}
    >
      #{name}
    </button>
  );
}

function TaskKey({ taskKey }: { taskKey: string }) {
  const { onTaskOpen } = useMessageContext();
  return onTaskOpen ? <TaskChip taskKey={taskKey} onTaskOpen={onTaskOpen} /> : taskKey;
}

function ArtifactPlace({ text }: { text: string }) {
  const { artifacts, onOpenArtifact } = useMessageContext();
  const artifact = artifacts.get(text.slice("[artifact:".length, -1));
  return artifact ? <ArtifactCard artifact={artifact} onOpen={() => onOpenArtifact?.(artifact)} /> : text;
}

function token(text: string): ReactNode {
  if (text.startsWith("@")) return <span className={ALL_MEMBERS.test(text) ? "mention all" : "mention"}>{text}</span>;
  if (text.startsWith("#")) return <ChannelLink name={text.slice(1)} />;
  return text.startsWith("T") ? <TaskKey taskKey={text} /> : <ArtifactPlace text={text} />;
}

/** Turns mentions, channels, task keys and artifacts in a paragraph's own text into what they stand for. */
export function renderInlineTokens(children: ReactNode): ReactNode {
  if (Array.isArray(children)) {
    return children.map((child, index) => <Fragment key={index}>{renderInlineTokens(child)}</Fragment>);
  }
  if (typeof children !== "string") return children;
  // With a group in the pattern every second part is a token.
  const parts = children.split(TOKENS);
  return parts.length === 1
    ? children
    : parts.map((part, index) => <Fragment key={index}>{index % 2 ? token(part) : part}</Fragment>);
}
