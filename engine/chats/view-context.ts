/*
 * Turns the ids of what a person has on screen into short phrases for the agent, such as
 * "#general". viewContext takes in the ids and seenBy looks them up; whatever is absent or not
 * found adds no phrase.
 */
import { z } from "zod";
import { mayRead } from "../channels/channel-access";
import { excerpt, messageById } from "../channels/messages";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

/**
 * A bad id counts as none instead of failing the whole object: one of 201 characters is dropped
 * and the others still work.
 */
const id = z.string().max(200).optional().catch(undefined);

/** The ids of what a person has before them while they write. */
export const viewContext = z.object({ channelSlug: id, threadId: id, runId: id, listId: id, taskId: id });

/** The same in words for the agent; only what this person may read. */
export function seenBy(engine: Engine, person: Person, view: z.infer<typeof viewContext>): string[] {
  const channel = view.channelSlug ? engine.channels.bySlug(view.channelSlug) : undefined;
  const isOpen = channel !== undefined && mayRead(engine, person, channel);
  // Found by id alone, so the answer below names it only if it lies in the channel that was found
  // readable.
  const thread = view.threadId ? messageById(engine.store, view.threadId) : undefined;
  const run = view.runId ? engine.runs.get(view.runId) : undefined;
  const list = isOpen && view.listId ? engine.lists.find(channel.id, view.listId) : undefined;
  const task = view.taskId ? engine.boards.task(view.taskId) : undefined;
  return [
    ...(isOpen ? [`#${channel.slug}`] : []),
    ...(isOpen && thread?.channel_id === channel.id ? [`the thread “${excerpt(thread.content, 120)}”`] : []),
    ...(run && engine.runs.mayRead(person, run) ? [`the run “${run.goal ?? run.input_text.slice(0, 120)}”`] : []),
    ...(list ? [`the list “${list.name}”`] : []),
    ...(task ? [`${task.taskKey} “${task.title}”`] : []),
  ];
}
