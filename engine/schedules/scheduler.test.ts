/*
 * Runs a real scheduler over two overdue appointments, one of which is slow and throws on saving,
 * and checks the order in which they are tried. Only the interval is faked, so looks come on
 * command while `elapsed` still measures real time.
 */
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { elapsed } from "../core/clock";
import { Store } from "../core/store";
import { temporaryFolder } from "../test-client";
import { type Appointment, Scheduler } from "./scheduler";

/**
 * Keeps the thread busy for 150 ms, more than the 100 ms that one look may spend.
 */
function takeLong(): void {
  for (const begun = elapsed(); elapsed() - begun < 150; );
}

test("neither a long list nor what takes long and fails each time keeps the others from their hour", () => {
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  const complaints = vi.spyOn(console, "error").mockReturnValue();
  const store = new Store(join(temporaryFolder(), "engine.db"));
  const scheduler = new Scheduler(store);
  onTestFinished(() => {
    scheduler.close();
    store.close();
    vi.useRealTimers();
    complaints.mockRestore();
  });
  const due = { next_run_at: "2020-01-01T00:00:00.000Z", last_run_at: null, enabled: true };
  const hourly = { schedule_kind: "interval", schedule_value: "60", timezone: "UTC" } as const;
  const planned = new Map<string, Appointment>(["broken", "good"].map((id) => [id, { ...hourly, ...due, id }]));
  const tried: string[] = [];
  scheduler.keep({
    list() {
      takeLong();
      return [...planned.values()];
    },
    save(appointment) {
      tried.push(appointment.id);
      if (appointment.id === "broken") {
        takeLong();
        throw new Error("It can't be read.");
      }
      planned.set(appointment.id, appointment);
    },
    fire: async () => {},
  });
  scheduler.start();
  vi.advanceTimersByTime(6_000);
  // Four looks, at 0, 2, 4 and 6 seconds: "broken" uses up the first, "good" gets the second and
  // moves on, then "broken" alone is left to retry.
  expect(tried).toEqual(["broken", "good", "broken", "broken"]);
});
