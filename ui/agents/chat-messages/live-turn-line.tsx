import { stripControlChars, useVisibleInterval } from "@core";
import { useContext, useEffect, useReducer, useRef } from "react";
import {
  getRuntimePresence,
  LiveTurnIndicator,
  setRuntimePresence,
  turnLiveness,
  useRuntimePresence,
} from "../activity";
import { type ThreadMessage, useChatThread, useThreadState } from "../chat-thread";
import { ChatAgentContext } from "./chat-contexts";
import { waitsForPerson } from "./reply-segments";

const TICK_MS = 1000;
const RECEIVED_MS = 2000;

function currentTool({ parts }: ThreadMessage): string | null {
  const call = parts.findLast((part) => part.type === "tool-call" && part.result === undefined && !part.errorText);
  return call?.type === "tool-call" ? stripControlChars(call.toolName) : null;
}

const hasSpoken = ({ parts }: ThreadMessage): boolean =>
  parts.some((part) => (part.type === "text" || part.type === "reasoning") && part.text !== "");

/** Tells the rest of the page that this agent answers, and since when. */
function usePresence(agentName: string) {
  const running = useThreadState((state) => state.running);
  const messages = useThreadState((state) => state.messages);
  const startedAt = useRef(0);
  const key = `dm:${agentName}`;
  const reply = messages.at(-1);
  const tool = running && reply ? currentTool(reply) : null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: every change of the messages is a sign of life
  useEffect(() => {
    if (!running) {
      startedAt.current = 0;
      return setRuntimePresence(key, null);
    }
    const now = Date.now();
    startedAt.current ||= now;
    // A reply comes word by word, and everybody who shows this agent draws anew.
    const known = getRuntimePresence(key);
    if (known && known.tool === tool && now - known.lastSignalAt < TICK_MS) return;
    setRuntimePresence(key, { agentId: agentName, startedAt: startedAt.current, lastSignalAt: now, tool });
  }, [running, messages, key]);
  useEffect(() => () => setRuntimePresence(key, null), [key]);
  return { presence: useRuntimePresence(key), tool, reply, running };
}

/** Says that the agent is at work, until its own words do. */
export function LiveTurnLine() {
  const thread = useChatThread();
  const { name } = useContext(ChatAgentContext);
  const { presence, tool, reply, running } = usePresence(name);
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0);
  useVisibleInterval(redraw, TICK_MS, running);
  if (!running || !presence || !reply) return null;

  const now = Date.now();
  const { startedAt, lastSignalAt } = presence;
  const spoken = hasSpoken(reply);
  // Its card says what the agent waits for.
  if (waitsForPerson(reply.parts)) return null;
  const isSilent = turnLiveness({ anchorAt: startedAt, lastSignalAt }, now).state === "no-signal";
  if (spoken && !tool && !isSilent) return null;
  return (
    <LiveTurnIndicator
      name={name}
      startedAt={startedAt}
      lastSignalAt={lastSignalAt}
      tool={tool}
      activity={spoken ? "streaming" : "thinking"}
      received={now - startedAt < RECEIVED_MS && !tool && !spoken}
      skin="new"
      onStop={() => thread.cancel()}
    />
  );
}
