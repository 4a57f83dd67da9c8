import { z } from "zod";
import type { Api } from "../core/api";
import { recordsOf } from "../core/records";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

/** Whether a person's answers to a run's card in Slack or Telegram guide the running agent. */
export function registerSettings(api: Api, engine: Engine): void {
  const steering = recordsOf<{ id: string; enabled: boolean }>(engine.store, "run_steering");

  const settingsOf = (person: Person) => ({
    enabled: steering.get(person.id)?.enabled ?? false,
    available: true,
    replies: true,
    channels: { slack: person.slack_linked_at !== null, telegram: engine.bridges.accounts.has(person.id) },
  });

  api.user("GET /api/user/run-steering", ({ person }) => settingsOf(person));
  api.user("PUT /api/user/run-steering", ({ person, body }) => {
    steering.put(person.id, { id: person.id, ...body({ enabled: z.boolean() }) });
    return settingsOf(person);
  });

  api.open("GET /api/health", () => ({ status: "ok", timestamp: new Date().toISOString() }));
}
