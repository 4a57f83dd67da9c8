/*
 * Holds the tools that stand beside a message: copying its text or its link, asking for the reply
 * again, rating it, and stepping through its versions. Two names for a message are in use and must
 * not be mixed up: links and feedback go by its `id`, while the thread's own operations,
 * regenerating and branches, go by its `key`.
 */
import { fetchWithTimeout, IconButton, placeLink, useCopied } from "@core";
import { Check, ChevronLeft, ChevronRight, Copy, Link, RotateCw, ThumbsDown, ThumbsUp } from "lucide-react";
import { useContext, useState } from "react";
import { messageText, type ThreadMessage, useChatThread, useThreadState } from "../chat-thread";
import { ChatAgentContext, ChatConversationIdContext } from "./chat-contexts";

/**
 * How long the check mark is asked to stand in for the copy icon.
 */
const COPIED_MS = 2000;

export function CopyLinkButton({ messageId }: { messageId: string }) {
  const { slug } = useContext(ChatAgentContext);
  const conversationId = useContext(ChatConversationIdContext);
  const { copied, copy } = useCopied<"link">(COPIED_MS);
  // A link needs all three parts, so the button is left out while one of them is missing or empty.
  if (!slug || !conversationId || !messageId) return null;
  return (
    <IconButton
      icon={copied ? Check : Link}
      label="Copy link to message"
      onClick={() => copy("link", placeLink({ kind: "conversation", slug, conversationId, messageId }))}
    />
  );
}

type Feedback = "positive" | "negative";

/**
 * The choice lives only in this component: a fresh mount starts with neither thumb pressed.
 */
function FeedbackButtons({ messageId }: { messageId: string }) {
  const [given, setGiven] = useState<Feedback | null>(null);
  const give = (type: Feedback) => {
    // A second click on the same thumb takes the choice back: "positive" after "positive" gives
    // null, while "negative" after "positive" switches over and is sent as well.
    const next = given === type ? null : type;
    setGiven(next);
    // Taking a choice back changes only the buttons; no request goes out for it.
    if (!next) return;
    // Feedback that does not arrive is nobody's business but the engine's.
    fetchWithTimeout("/api/feedback", {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({ messageId: messageId || "unknown", type: next }),
    }).catch(() => undefined);
  };
  return (
    <>
      <IconButton
        icon={ThumbsUp}
        label="Good response"
        className={given === "positive" ? "tone-ok" : undefined}
        aria-pressed={given === "positive"}
        onClick={() => give("positive")}
      />
      <IconButton
        icon={ThumbsDown}
        label="Bad response"
        className={given === "negative" ? "tone-danger" : undefined}
        aria-pressed={given === "negative"}
        onClick={() => give("negative")}
      />
    </>
  );
}

/** Leads through the versions of a message. */
export function BranchPicker({ messageKey }: { messageKey: string }) {
  const thread = useChatThread();
  // Another version is another list of messages.
  useThreadState((state) => state.messages.length);
  // An awaited reply blocks the arrows just as a running one does, so the list of messages is not
  // swapped from here while an answer is due.
  const running = useThreadState((state) => state.running || state.awaited);
  // Numbers start at 1: with 3 versions, 1 disables the left arrow and 3 the right one. A message
  // with a single version shows no picker.
  const { number, count } = thread.branchOf(messageKey);
  if (count < 2) return null;
  return (
    <span className="msg-tool-row branches">
      <IconButton
        icon={ChevronLeft}
        label="Previous version"
        disabled={running || number === 1}
        onClick={() => thread.showBranch(messageKey, -1)}
      />
      <span className="meta">
        {number} / {count}
      </span>
      <IconButton
        icon={ChevronRight}
        label="Next version"
        disabled={running || number === count}
        onClick={() => thread.showBranch(messageKey, 1)}
      />
    </span>
  );
}

export function AssistantActions({ message }: { message: ThreadMessage }) {
  const thread = useChatThread();
  // Regenerating is held back while a reply runs or is awaited; copying and rating stay possible.
  const running = useThreadState((state) => state.running || state.awaited);
  const { copied, copy } = useCopied<"text">(COPIED_MS);
  return (
    <div className="msg-tools">
      <IconButton
        icon={copied ? Check : Copy}
        label="Copy"
        onClick={() => copy("text", messageText(message, "\n\n"))}
      />
      <CopyLinkButton messageId={message.id} />
      <IconButton
        icon={RotateCw}
        label="Regenerate"
        disabled={running}
        onClick={() => thread.regenerate(message.key)}
      />
      <FeedbackButtons messageId={message.id} />
      <BranchPicker messageKey={message.key} />
    </div>
  );
}
