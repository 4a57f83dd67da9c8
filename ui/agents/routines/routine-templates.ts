/**
 * Offers ready-made routines and the texts that go with setting one up. A daily template carries a
 * time and an interval one carries minutes; routineTemplateDefaults turns either into form values
 * and leaves null in the field of the other kind. "Hourly check" thus gives a dailyLocal of null
 * and an intervalMinutes of "60", as text. An interval without minutes also gets 60, and a daily
 * one without a time gets null.
 */
export interface RoutineTemplate {
  id: string;
  label: string;
  kind: "daily" | "interval";
  /** "HH:MM" on this device. */
  time?: string;
  minutes?: number;
  prompt: string;
}

export const ROUTINE_TEMPLATES: readonly RoutineTemplate[] = [
  {
    id: "morning-brief",
    label: "Morning brief",
    kind: "daily",
    time: "09:00",
    prompt:
      "Summarize what happened in this channel since yesterday: decisions, open questions, and anything waiting on someone.",
  },
  {
    id: "hourly-check",
    label: "Hourly check",
    kind: "interval",
    minutes: 60,
    prompt:
      "Check this channel for anything that needs attention. Post only if there is something actionable; otherwise stay silent.",
  },
  {
    id: "end-of-day",
    label: "End-of-day wrap-up",
    kind: "daily",
    time: "17:30",
    prompt:
      "Post a short wrap-up of today's decisions and the items still unfinished, with an owner for each if known.",
  },
];

/** What a template puts into the form. */
export const routineTemplateDefaults = ({ kind, time, minutes = 60, prompt }: RoutineTemplate) => ({
  kind,
  dailyLocal: kind === "daily" ? (time ?? null) : null,
  intervalMinutes: kind === "interval" ? String(minutes) : null,
  prompt,
});

/**
 * Puts the "#" in front itself, so the slug has to come without one.
 */
export const routineConsentText = (agent: string, channelSlug: string, cadence: string): string =>
  `${agent} will run this in #${channelSlug} (${cadence}) and post the result here. Tool calls follow this channel's approval policy.`;
