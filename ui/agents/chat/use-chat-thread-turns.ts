/*
 * Posts the turns of a thread to the engine and reacts to its events and finished replies. `send`
 * settles the conversation id through `decideId`, lets `withPast` fetch earlier messages where the
 * page lacks them, then builds the body and posts it. While the chat is mounted the thread holds
 * handlers that update the screen; on unmount `leave` swaps them for ones that touch no screen
 * state, so a running reply can go on.
 */
import { isMadeHere, newConversationId, userHeaders } from "@core";
import { orAborted } from "@shared/or-aborted";
import { useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { touchDmPresence } from "../activity";
import { notifyAgentReplyFinished } from "../agent-replies";
import type { HostTurn } from "../chat-messages";
import type { ChatThread, Turn } from "../chat-thread";
import { parseDedicatedHostPart } from "../dedicated-host";
import { GoalRunner } from "../goal";
import { getViewContextIds, useViewContextFetch } from "../view-context";
import type { AgentConversationProps } from "./agent-conversation-props";
import { chatRequestBody } from "./chat-request";
import { fetchConversationRows, threadMessages } from "./conversation-history";
import { keepWhileRunning } from "./live-threads";
import { chatUrl, forgetStop, stopTurn } from "./stop-turn";

export interface TurnChoices {
  model: string;
  /** Read when a turn is sent, since a command may turn it on and send in one step. */
  planMode: { current: boolean };
}

/** Joins a thread to the engine for as long as its chat is on screen. */
export function useChatThreadTurns(thread: ChatThread, props: AgentConversationProps, choices: TurnChoices) {
  const { config, projectId, conversationId, allAgents, agenticMode = "chat" } = props;
  const { findConversation, onConversationStarted } = props;
  const { outcome, noteSent, fetchImpl } = useViewContextFetch();
  // One runner per mount, bound to the first thread; `AgentConversation` keys the view by
  // `thread.id`, so another thread mounts anew.
  const [goal] = useState(() => new GoalRunner(thread));
  const [progress, setProgress] = useState<HostTurn["progress"]>(null);
  // The same id as `startedId`, but as a ref: a `send` begun in an earlier render sees it at once,
  // while the state makes the chat render with it.
  const ownId = useRef<string | null>(null);
  const isLeft = useRef(false);
  const [startedId, setStartedId] = useState<string | null>(null);
  const knownId = () => conversationId ?? ownId.current;

  /** The first message of a chat decides in which conversation it is. */
  const decideId = async (signal: AbortSignal): Promise<string | null> => {
    if (knownId()) return knownId();
    if (findConversation) ownId.current = await orAborted(signal, findConversation());
    if (!ownId.current && onConversationStarted) {
      ownId.current = newConversationId();
      // Another agent may be in front by now.
      if (!isLeft.current) onConversationStarted(ownId.current);
    }
    setStartedId(ownId.current);
    // When the chat was left before its id was decided, `leave` had no id to keep the thread
    // under, so it happens here.
    if (isLeft.current && ownId.current) keepWhileRunning(ownId.current, thread);
    return ownId.current;
  };

  /** A chat that began without its conversation, or without a connection, goes on with what was said there before. */
  const withPast = async (turn: Turn, id: string): Promise<Turn> => {
    const rows = await orAborted(turn.signal, fetchConversationRows(id));
    if (!rows) return turn;
    thread.load(threadMessages(rows));
    const { messages } = thread.state.getState();
    // The question is looked up again by key, as history now stands before it: after four loaded
    // messages it is at index 4, and `slice(0, 5)` sends five.
    const asked = messages.findIndex(({ key }) => key === turn.messages.at(-1)?.key);
    return { ...turn, messages: messages.slice(0, asked + 1) };
  };

  const send = async (turn: Turn): Promise<Response | null> => {
    const viewContext = getViewContextIds();
    // Has to be read before `decideId`, which fills `ownId` and would make a first turn look like
    // a later one.
    const isFirst = !knownId();
    let id: string | null;
    let all = turn;
    try {
      id = await decideId(turn.signal);
      if (id && (isFirst ? !isMadeHere(id) : thread.lacksPast)) all = await withPast(turn, id);
    } catch {
      return null;
    }
    const body = chatRequestBody(all, {
      model: choices.model,
      projectId,
      conversationId: id,
      mode: agenticMode,
      planMode: choices.planMode.current,
      goal: goal.condition,
      viewContext,
      agents: allAgents,
      threadId: thread.id,
    });
    noteSent(viewContext);
    // The engine that knows no such request takes the closed connection for it.
    const asked = turn.messages.at(-1)?.id ?? "";
    // Ends a `stopTurn` loop that still retries for this same question; otherwise it could stop
    // the new answer too.
    forgetStop(asked);
    turn.signal.addEventListener("abort", () => void stopTurn(config, asked));
    return fetchImpl(chatUrl(config.slug), {
      method: "POST",
      headers: { ...userHeaders(), "Content-Type": "application/json" },
      body: JSON.stringify(body),
      signal: turn.signal,
    });
  };

  // Without a dependency list this runs after every render, so the next turn goes out with the
  // current model, mode and project.
  useLayoutEffect(() => {
    thread.connect({
      send,
      onEvent(event) {
        const value = parseDedicatedHostPart(event);
        if (!value) return;
        setProgress({ value, receivedAt: Date.now() });
        touchDmPresence(config.name);
      },
      onRunEnd(reply) {
        setProgress(null);
        void goal.afterRun(reply);
        notifyAgentReplyFinished(knownId());
      },
    });
  });

  // Reassigned on each render, because the cleanup below is made once and would otherwise call the
  // first render's version, with its old `conversationId`.
  const leave = useRef(() => {});
  leave.current = () => {
    const id = knownId();
    isLeft.current = true;
    goal.setGoal(null);
    // Nobody reads along any more: a reply is news then.
    const tell = () => notifyAgentReplyFinished(knownId(), false);
    thread.connect({ send, onRunEnd: tell });
    if (thread.isRunning) tell();
    if (id) keepWhileRunning(id, thread);
  };
  useEffect(() => () => leave.current(), []);

  const hostTurn = useMemo((): HostTurn => {
    const onReplyArrived = (rows: readonly unknown[]) => {
      const stored = threadMessages(rows);
      // What never got there stays below.
      const { messages } = thread.state.getState();
      const left = thread.unheard().filter(([question]) => !stored.some(({ id }) => id === question.id));
      thread.reload([...stored, ...left.flat()]);
      const last = stored.at(-1);
      const asked = messages.findLast(({ role }) => role === "user");
      // Compared by identity, so `messages` has to be read before `reload`. With q1 and a1 stored
      // and q2 unheard, the thread becomes q1, a1, q2; q2 is still open, and the goal doesn't take
      // a1 for its answer.
      const isOpen = left.some(([question]) => question === asked);
      if (last?.role === "assistant" && !isOpen && !thread.isStopped) void goal.afterRun(last);
    };
    return { progress, onReplyArrived };
  }, [progress, thread, goal]);

  return { goal, outcome, hostTurn, conversationId: conversationId ?? startedId };
}
