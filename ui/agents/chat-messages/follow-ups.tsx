/*
 * Offers ready-made prompts once a conversation has messages and is neither running nor awaited; a
 * click sends one as the next message.
 */
import { Button, writeOn } from "@core";
import { useChatThread, useThreadState } from "../chat-thread";

/**
 * The label is also the React key, so no two entries may share one.
 */
const FOLLOW_UPS = [
  { label: "Explain more", prompt: "Explain in more detail" },
  { label: "Give example", prompt: "Give a concrete example" },
  { label: "Summarize", prompt: "Summarize briefly" },
];

/** What one often wants to say next. */
export function FollowUps({ isOssen }: { isOssen: boolean }) {
  const thread = useChatThread();
  const isOffered = useThreadState(({ messages, running, awaited }) => !running && !awaited && messages.length > 0);
  if (!isOffered) return null;
  return (
    <div className="follow">
      {FOLLOW_UPS.map(({ label, prompt }, index) => (
        <Button
          key={label}
          kind="quiet"
          small
          flush={index === 0}
          onClick={(event) => {
            // The buttons go with the question.
            writeOn(event.currentTarget);
            // What is sent is the prompt, also where the button shows the shorter label.
            thread.send(prompt);
          }}
        >
          {isOssen ? prompt : label}
        </Button>
      ))}
    </div>
  );
}
