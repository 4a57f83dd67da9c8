/*
 * Lets a person read and switch their run-steering setting, and answers the health check. The
 * switch itself is kept by runCards; whether Slack and Telegram are linked is worked out afresh
 * for each answer.
 */
import { z } from "zod";
import type { Api } from "../core/api";
import type { Engine } from "../engine";
import type { Person } from "../people/people";

/** Whether a person's answers to a run's card in Slack or Telegram guide the running agent. */
export function registerSettings(api: Api, engine: Engine): void {
  const { accounts, runCards } = engine.bridges;

  const settingsOf = (person: Person) => ({
    enabled: runCards.isWanted(person.id),
    available: true,
    replies: true,
    channels: { slack: person.slack_linked_at !== null, telegram: accounts.accountOf(person.id) !== undefined },
  });

  api.user("GET /api/user/run-steering", ({ person }) => settingsOf(person));
  api.user("PUT /api/user/run-steering", ({ person, body }) => {
    // Stored first, so that the answer below reads the new value.
    runCards.want(person.id, body({ enabled: z.boolean() }).enabled);
    return settingsOf(person);
  });

  api.open("GET /api/health", () => ({ status: "ok", timestamp: new Date().toISOString() }));
}
