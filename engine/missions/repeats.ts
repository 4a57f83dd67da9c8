/*
 * Keeps repeating missions and starts a new mission from each when the scheduler says it is due.
 * The constructor gives the scheduler ways to list, save and fire these records; firing leads to
 * `begin`, which either creates the mission or turns the repeat off with a reason. `add` and
 * `resume` let the scheduler plan the next run before they save, and share one limit on how many
 * may be on. The stored record is the shared state, and changes are written as fresh copies.
 */
import { newId } from "../core/ids";
import { type Records, recordsOf } from "../core/records";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import { nextTime, type Schedule } from "../schedules/schedule";
import { type Appointment, appointmentsIn } from "../schedules/scheduler";
import { isTimeZone } from "../schedules/zones";
import { agentFor, defaultCapability } from "./mission-plan";
import type { NewMission } from "./missions";

/** A mission that begins anew whenever its time comes. */
export interface Repeat extends Appointment {
  owner_id: string;
  wish: NewMission;
  /** What its tasks need; null for automatic. */
  task_capability: string | null;
  /**
   * Null while it is on. Otherwise "completed", "paused_by_user" or a reason from `obstacle`;
   * `resume` refuses only "completed" by this field.
   */
  disabled_reason: string | null;
  /**
   * The message of the last refused start, set back to null by the next one that succeeds.
   */
  last_error: string | null;
}

/** How many may be on for one person. */
const most = 10;
/** How many one person may have, paused and finished ones too. */
const mostKept = 100;

/** Lets people's missions begin by themselves. Those already begun stay whatever becomes of the repeat. */
export class Repeats {
  private readonly all: Records<Repeat>;

  constructor(private readonly engine: Engine) {
    this.all = recordsOf(engine.store, "mission_repeat");
    // A record that the scheduler saves as no longer enabled is marked "completed" on the way,
    // which later keeps `resume` from reviving it.
    engine.scheduler.keep<Repeat>({
      list: appointmentsIn(this.all),
      // One whose only time has passed ends by itself.
      save: (repeat) => this.save(repeat.enabled ? repeat : { ...repeat, disabled_reason: "completed" }),
      fire: async (repeat) => this.begin(repeat),
    });
  }

  private save(repeat: Repeat): Repeat {
    this.all.put(repeat.owner_id, repeat);
    return repeat;
  }

  ofOwner(userId: string): Repeat[] {
    return this.all.list(userId);
  }

  get(person: Person, id: string): Repeat {
    const repeat = this.all.get(id);
    if (repeat?.owner_id !== person.id) throw notFound("repeat");
    return repeat;
  }

  /** Why there can be no mission of it now, in the words of the pages' table. */
  private obstacle({ owner_id, wish, task_capability }: Repeat): string | null {
    const owner = this.engine.people.byId(owner_id);
    if (!owner) return "owner_not_found";
    if (owner.status !== "active") return "owner_inactive";
    // The conversation must still exist and belong to the owner, as the new mission is to report
    // there.
    if (this.engine.conversations.get(wish.conversation_id)?.user_id !== owner_id) return "conversation_unavailable";
    return agentFor(this.engine, owner, task_capability ?? defaultCapability) ? null : "agent_unavailable";
  }

  /**
   * Obstacles are checked at each start, not only when the repeat is added, because people,
   * conversations and agents can change in between.
   */
  private begin(repeat: Repeat): void {
    const reason = this.obstacle(repeat);
    const owner = this.engine.people.byId(repeat.owner_id);
    if (reason || !owner) {
      // An obstacle turns the repeat off until the owner resumes it, whereas a refusal by `create`
      // below leaves it on for its next time.
      this.save({ ...repeat, enabled: false, next_run_at: null, disabled_reason: reason });
      return;
    }
    let last_error: string | null = null;
    try {
      this.engine.missions.create(owner, { ...repeat.wish, runner: repeat.task_capability });
    } catch (error) {
      // Only a refusal is an expected outcome worth recording; anything else is passed on to the
      // scheduler.
      if (!(error instanceof Refusal)) throw error;
      last_error = error.message;
    }
    // Reads the record again, so that what is stored by now is not overwritten by the older copy
    // that was fired.
    this.save({ ...(this.all.get(repeat.id) ?? repeat), last_error });
  }

  private refuseMore(userId: string): void {
    // Only those that are on count: with 9 on, one more may start; with 10 it is refused.
    if (this.ofOwner(userId).filter(({ enabled }) => enabled).length >= most)
      throw new Refusal(409, `At most ${most} missions can repeat.`, { code: "schedule_cap" });
  }

  add(owner: Person, wish: NewMission, schedule: Schedule, task_capability: string | null): Repeat {
    const invalid = (message: string) => new Refusal(400, message, { code: "schedule_invalid" });
    // The zone is checked before `nextTime` reckons with it, so a bad zone gets its own message.
    if (!isTimeZone(schedule.timezone)) throw invalid("This time zone is not known.");
    if (nextTime(schedule, this.engine.scheduler.now()) === null) throw invalid("This time never comes.");
    this.refuseMore(owner.id);
    // Counts paused and finished ones too, so someone with none on can still be refused at 100.
    if (this.all.count(owner.id) >= mostKept)
      throw new Refusal(409, `You have ${mostKept} repeats. Delete one first.`, { code: "schedule_cap" });
    const fresh: Repeat = {
      ...schedule,
      id: newId("rpt"),
      owner_id: owner.id,
      wish,
      task_capability,
      enabled: true,
      next_run_at: null,
      last_run_at: null,
      disabled_reason: null,
      last_error: null,
    };
    return this.save(this.engine.scheduler.plan(fresh));
  }

  pause(repeat: Repeat): Repeat {
    // One already off is returned untouched, so "completed" or an obstacle is not replaced by
    // "paused_by_user".
    if (!repeat.enabled) return repeat;
    return this.save({ ...repeat, enabled: false, next_run_at: null, disabled_reason: "paused_by_user" });
  }

  resume(repeat: Repeat): Repeat {
    if (repeat.enabled) return repeat;
    if (repeat.disabled_reason === "completed")
      throw new Refusal(409, "It has had its only time.", { code: "schedule_completed" });
    this.refuseMore(repeat.owner_id);
    // Planned as a copy and saved only if a next time exists. A single run set for 9:00, paused at
    // 8:00 and resumed at 10:00, is refused and stays paused.
    const resumed = this.engine.scheduler.plan({ ...repeat, enabled: true, disabled_reason: null });
    // Its one time passed while it was paused.
    if (!resumed.next_run_at) throw new Refusal(409, "Its time has passed.", { code: "schedule_completed" });
    return this.save(resumed);
  }

  setRunner(repeat: Repeat, task_capability: string | null): Repeat {
    // Leaves the plan and the on or off state alone; the new capability is used from the next
    // start.
    return this.save({ ...repeat, task_capability });
  }

  remove({ id }: Repeat): void {
    this.all.remove(id);
  }
}
