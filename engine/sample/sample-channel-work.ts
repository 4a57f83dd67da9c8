/*
 * Puts a message thread and a set of tasks into one channel, and a failed agent session into
 * another. fillChannelWork finds both channels and leaves without writing if one is absent. The
 * thread goes through postMessage, while tasks, the thread's note and the session are put directly
 * into their stores.
 */
import type { Author } from "../channels/activity-log";
import type { Channel } from "../channels/channels";
import { postMessage } from "../channels/post-message";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import { type ChannelTask, channelTasks } from "../tools/task-routes";
import { topicNotes } from "../tools/topic-routes";
import { idOf, momentOf } from "./moments";

/** What else goes on in the channels: a thread from Slack, tasks in every state, and work of an agent that went wrong. */
export function fillChannelWork(engine: Engine, now: number): void {
  const frost = engine.channels.bySlug("frost-alerts");
  const firmware = engine.channels.bySlug("firmware");
  if (!frost || !firmware) return;
  fillTopic(engine, frost, now);
  fillTasks(engine, frost, now);
  // The figures repeat what the steps say and have to change with them: three steps, one
  // completed. The second ran 1,204,000 ms, a little over 20 minutes, which fits its error text,
  // and the third stays pending because the work stopped before it.
  engine.turns.sessions.keepFailed({
    id: newId("ses"),
    channelId: firmware.id,
    title: "Install firmware 4.2.2 on station 22",
    description: "At night, when nobody needs its readings.",
    agent_name: "Solder",
    ...{ status: "failed", total_steps: 3, completed_steps: 1, created_at: momentOf("5h", now) },
    steps: [
      { id: "step_1", title: "Back up the old offset table", status: "completed", output: "Saved", duration_ms: 3100 },
      {
        ...{ id: "step_2", title: "22 Sonnenuhr", description: "Sits behind the wall; the signal is weak" },
        ...{ status: "failed", error: "No answer for 20 minutes", duration_ms: 1_204_000 },
      },
      { id: "step_3", title: "Compare it with station 21", status: "pending" },
    ],
    error: "Station 22 did not come back. The old firmware is still on it.",
  });
}

function fillTopic(engine: Engine, channel: Channel, now: number): void {
  const metadata = { source: "slack", bridge: "slack", event: "slack" };
  // Without a `parentId` the message opens a thread and carries the Slack metadata; with one it is
  // a reply and gets none.
  const post = (author: Author, at: string, content: string, parentId?: string) =>
    postMessage(engine, {
      ...{ channel, author, content, parentId, createdAt: momentOf(at, now), isPast: true },
      ...(!parentId && { metadata }),
    });
  const leila: Author = { id: idOf("leila"), type: "user", name: "Leila Farouk" };
  const almanac: Author = { id: "agt_almanac", type: "agent", name: "Almanac" };
  // The id of this opening message ties the thread together: both replies name it as their parent,
  // and the topic note is stored with the same id. So it has to be posted first.
  const { id } = post(
    leila,
    "4d 09:12",
    "Three growers ask why their station is silent between two and three at night.",
  );
  post(almanac, "4d 09:13", "All three restart at 02:00 to load the forecast. They miss **one** reading.", id);
  post(leila, "4d 09:20", "I tell them. Thank you!", id);
  topicNotes(engine.store).put(channel.id, { id, title: "Silent stations at two in the morning", tags: ["question"] });
}

function fillTasks({ store }: Engine, channel: Channel, now: number): void {
  // `more` is spread last and replaces the defaults: a task that gives only `priority: "low"`
  // keeps its null assignee and due date.
  const task = (title: string, status: ChannelTask["status"], more: Partial<ChannelTask>) =>
    channelTasks(store).put(channel.id, {
      ...{ id: newId("ctask"), channel_id: channel.id, title, status, priority: "medium", description: null },
      ...{ assigned_to: null, assigned_type: null, assigned_name: null, due_at: null, result: null },
      ...{ created_at: momentOf("2d 09:30", now), ...more },
    });
  const given = (key: string, name: string) =>
    ({ assigned_to: idOf(key), assigned_type: "user", assigned_name: name }) as const;
  // Due 2 × 86,400,000 ms after `now`, which is 48 hours ahead, so the task is not overdue when
  // the sample is filled.
  task("Agree with the fire brigade on who may switch the wind machines", "in_progress", {
    ...{ priority: "urgent", due_at: new Date(now + 2 * 86_400_000).toISOString() },
    ...given("tomasz", "Tomasz Wrona"),
  });
  task("Swap the battery of station 22", "blocked", {
    ...{ result: "The new batteries come on Wednesday." },
    ...given("wim", "Wim Verstraete"),
  });
  task("Read last year’s frost nights from the old archive", "failed", { result: "The archive asks for an account." });
  task("Order a second siren", "cancelled", { priority: "low" });
}
