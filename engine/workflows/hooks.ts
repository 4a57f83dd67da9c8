/*
 * Decides when an event in a channel starts a workflow, and keeps counts and logs of it. Events
 * come in by three ways: hear takes what channels tell, the scheduler fires for silence, and retry
 * repeats the last event. All three lead to start, which drops an event that already has its run,
 * notes an obstacle or begins the run. The run's id carries the hook's id, by which hearEnd later
 * finds the hook whose log gets the outcome.
 */
import { logActivity } from "../channels/activity-log";
import { automationUnderWay, type ChannelEvent } from "../channels/channel-events";
import type { Channel } from "../channels/channels";
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Agent } from "../people/agents";
import type { Run } from "../runs/run";
import type { Appointment } from "../schedules/scheduler";
import { channelSettings } from "../tools/configuration";
import type { Flow } from "./flow";
import { type Hook, type HookLog, hookOf, hooksOf, isMeant, isStale, runIdOf } from "./hook";

const keptLogs = 100;

/** Why an agent's workflows never run by themselves; null when they may. */
export function obstacleOf(agent: Agent | undefined) {
  // The missing agent has to be ruled out first, as the next lines read its fields.
  if (!agent) return { code: "agent_missing", reason: "The workflow's agent no longer exists." };
  if (agent.source === "app") return { code: "app_agent", reason: "Agents of apps never run by an event." };
  if (agent.restricted) return { code: "restricted_agent", reason: "This agent works for its owner only." };
  return null;
}

/** Starts workflows when something happens in a channel. */
export class Hooks {
  readonly all: Records<Hook>;
  readonly logs: Records<HookLog>;

  constructor(private readonly engine: Engine) {
    this.all = hooksOf(engine.store);
    this.logs = recordsOf(engine.store, "hook_log");
    engine.channelEvents.listen((channel, event) => this.hear(channel, event));
    engine.scheduler.keep<Silence>({
      list: () => this.silences(),
      // With this moment stored, silences() gives the appointment as disabled until somebody
      // speaks again.
      save: ({ hook, since }) => this.save({ ...hook, idle_since: since }),
      fire: async ({ hook, since }) => {
        const channel = engine.channels.byId(hook.channel_id);
        if (channel?.status !== "active") return;
        const text = `Nothing has been said in #${channel.name} for a while.`;
        // The id depends only on when the silence began, so a second firing for the same silence
        // gets the same run id and starts nothing new.
        const event = { name: "on_idle", id: `idle-${since}`, text, by: "system", data: {} } as const;
        // start saves the hook it is given as a whole. Without idle_since here it would write back
        // the older state and arm the same silence again.
        this.start({ ...hook, idle_since: since }, channel, event);
      },
    });
  }

  save(hook: Hook): void {
    this.all.put(hook.channel_id, hook);
  }

  /** By the workflow that they start. */
  ofFlow(flowId: string): Hook[] {
    return this.all.list().filter(({ flow_id }) => flow_id === flowId);
  }

  remove({ id }: Hook): void {
    this.engine.store.write(() => {
      this.logs.clear(id);
      this.all.remove(id);
    });
  }

  /**
   * hearReply has to stay first in the condition: it is then asked about each event, even while
   * automation is under way.
   */
  private hear(channel: Channel, event: ChannelEvent): void {
    // Workflows start no others, or two of them could go on for ever. An answer to one is no news either.
    if (this.engine.flowRuns.hearReply(event) || automationUnderWay()) return;
    for (const hook of this.all.list(channel.id))
      if (hook.enabled && isMeant(hook, event)) this.start(hook, channel, event);
  }

  /** Runs the hook's last event again. False when there was none yet. */
  retry(hook: Hook, channel: Channel): boolean {
    const event = hook.last_event;
    // A new id makes a new run id; with the old one start could take this for a repeat and drop
    // it.
    if (event) this.start(hook, channel, { ...event, id: newId("again") });
    return event !== undefined;
  }

  /** Why a hook does not run now. */
  private obstacleTo(hook: Hook, flow: Flow): string | undefined {
    if (flow.status !== "active") return "The workflow is not active.";
    // A hook without consent is not stale and passes here.
    if (isStale(hook, flow)) return "The workflow has changed since somebody agreed to it.";
    return obstacleOf(this.engine.agents.findUsable(flow.agent_id))?.reason;
  }

  private start(hook: Hook, channel: Channel, event: ChannelEvent): void {
    const { flows, agents, runs, flowRuns } = this.engine;
    const flow = flows.get(hook.flow_id);
    if (!flow) return;
    const runId = runIdOf(hook, event.id);
    // Only an event that has begun a run counts as a repeat. One that was blocked has no run, so
    // it may come again.
    if (runs.get(runId)) {
      this.save({ ...hook, deduped_count: hook.deduped_count + 1 });
      return;
    }
    const last_event = { ...event, data: {} };
    const obstacle = this.obstacleTo(hook, flow);
    if (obstacle) {
      // The event is kept even when it is blocked, so that retry can run it once the obstacle is
      // gone.
      this.save({ ...hook, last_event, blocked_count: hook.blocked_count + 1 });
      this.note(hook, { status: "skipped", duration_ms: 0, error: obstacle });
      return;
    }
    const input = [hook.message, event.text].filter(Boolean).join("\n\n");
    const source = event.messageId ? { channel_id: channel.id, message_id: event.messageId } : null;
    this.save({ ...hook, last_event, dispatched_count: hook.dispatched_count + 1 });
    flowRuns.begin({ flow, input, isDurable: true, runId, source });
    const actor = { id: flow.agent_id, type: "agent", name: agents.find(flow.agent_id)?.name ?? flow.name } as const;
    logActivity(this.engine, channel, { type: "hook_executed", actor, summary: hook.name });
  }

  /** Writes down what came of a run, if a hook had started it. */
  hearEnd({ id, status, created_at, error }: Run): void {
    // From “hook-abc-12ef” hookOf reads “abc”. For a run that no hook has started it gives "", and
    // nothing is logged.
    const hook = this.all.get(hookOf(id));
    const isGood = status === "completed" || status === "handoff";
    const duration_ms = Math.max(0, Date.now() - Date.parse(created_at));
    if (hook) this.note(hook, { status: isGood ? "success" : "failed", duration_ms, error });
  }

  private note(hook: Hook, log: Omit<HookLog, "id" | "created_at" | "event">): void {
    this.engine.store.write(() => {
      this.logs.put(hook.id, { id: newId("hlog"), event: hook.event, created_at: new Date().toISOString(), ...log });
      // Of 101 logs, oldest first, slice picks the first one for removal; of 100 or fewer it picks
      // none.
      for (const { id } of this.logs.list(hook.id).slice(0, -keptLogs)) this.logs.remove(id);
    });
  }

  /** When each channel will have been quiet for long enough. What workflows say there breaks no silence. */
  private silences(): Silence[] {
    const { store } = this.engine;
    return this.all
      .find("hooks_for_silence", "data ->> 'event' = 'on_idle' AND data ->> 'enabled'")
      .map((hook): Silence => {
        const last = store.get<{ at: string }>(
          `SELECT created_at AS at FROM messages WHERE channel_id = ? AND metadata ->> 'automation' IS NULL
         ORDER BY created_at DESC LIMIT 1`,
          hook.channel_id,
        )?.at;
        // Both times are compared as text. A hook made at 12:00 in a channel last used at 09:00
        // waits from 12:00, so the silence before it does not count.
        const since = last && last > hook.created_at ? last : hook.created_at;
        const minutes = channelSettings(store, hook.channel_id).idle_timeout_minutes;
        // With a timeout of 30 minutes, a silence since 12:00 comes due at 12:30.
        const at = new Date(Date.parse(since) + minutes * 60_000).toISOString();
        return {
          ...{ id: hook.id, hook, since, schedule_kind: "once", schedule_value: at, timezone: "UTC" },
          ...{ enabled: hook.idle_since !== since, next_run_at: at, last_run_at: null },
        };
      });
  }
}

/** The moment at which a channel will have been quiet for long enough. */
interface Silence extends Appointment {
  hook: Hook;
  /** When something was said last. */
  since: string;
}
