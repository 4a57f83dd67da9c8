/*
 * Guides the user from typed text to a created task in two requests: one turns the input into a
 * preview, the other creates the task from that preview's id. Both go through a shared sender that
 * handles the busy state and errors. Which view appears follows from state: the disabled notice
 * first, then the confirm card, then the form. The form's values live above these views, so going
 * back finds them unchanged.
 */
import { Button, deviceTimeZone, Field, Labelled, Segmented, Select, TextArea, useKeptTexts, useLoaded } from "@core";
import { type FormEvent, useState } from "react";
import {
  createScheduledTaskFromPreview,
  listUnlockedAgents,
  previewScheduledTask,
  type ScheduledTaskPreviewInput,
} from "../scheduled-client";
import {
  CREATING_DISABLED_TEXT,
  isPreviewStale,
  type ScheduledAction,
  scheduledErrorText,
  UnavailableError,
} from "../scheduled-errors";
import type { ScheduledTask, ScheduledTaskPreview } from "../scheduled-records";
import { ScheduledTaskConfirmCard } from "./confirm-card";

const TYPES = [
  { value: "agent", label: "Agent task" },
  { value: "notify", label: "Reminder" },
] as const;

const WORDS = {
  agent: {
    label: "What should the agent do?",
    text: "Summarise the overnight alerts and tell me what needs attention",
    when: "Every weekday at 9am",
  },
  notify: { label: "Reminder text", text: "Stand-up in 10 minutes", when: "Tomorrow at 9am" },
};

const EMPTY = { what: "", when: "" };

export interface ScheduledTaskCreateFormProps {
  /** Where the task is to run; null for a task of the user's own. */
  channelSlug: string | null;
  defaultTimezone: string | null;
  onCreated: (task: ScheduledTask) => void;
  onCancel: () => void;
}

/** Takes the user's own words, shows how the engine reads them, and makes the task of that alone. */
export function ScheduledTaskCreateForm(props: ScheduledTaskCreateFormProps) {
  const { channelSlug, defaultTimezone, onCreated, onCancel } = props;
  const [mode, setMode] = useState<ScheduledTask["mode"]>("agent");
  // Keyed by channel, so a draft for one channel does not appear in another; personal tasks share
  // the empty slug.
  const { fields: texts, field, clear } = useKeptTexts(`new-scheduled:${channelSlug ?? ""}`, EMPTY);
  // Null means untouched, so the default zone still applies. A field the user emptied is "" and
  // stays empty, because ?? replaces only null and undefined; the request then leaves the zone
  // out.
  const [typedZone, setZone] = useState<string | null>(null);
  const [chosenId, setChosenId] = useState<string | null>(null);
  const agents = useLoaded("all", listUnlockedAgents);
  const [isBusy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const [preview, setPreview] = useState<ScheduledTaskPreview | null>(null);
  const [isStale, setStale] = useState(false);
  const [isDisabled, setDisabled] = useState(false);

  // The engine's zone may only come while the user writes.
  const zone = typedZone ?? defaultTimezone ?? deviceTimeZone();
  // Falls back to the first loaded agent until one is picked. With none it is "", which keeps
  // review blocked.
  const agentId = chosenId ?? agents.value?.[0]?.id ?? "";
  const canReview = Boolean(texts.what.trim() && texts.when.trim() && agentId && !isBusy);

  // Cancelling discards the kept draft, unlike closing the disabled notice, which calls onCancel
  // directly and leaves it.
  const cancel = () => {
    clear();
    onCancel();
  };
  // Handles every rejection itself, which is why callers can drop its promise with void. The busy
  // flag is cleared on success and failure alike.
  const send = async (action: ScheduledAction, request: () => Promise<void>) => {
    setBusy(true);
    setError(null);
    try {
      await request();
    } catch (failure) {
      // Switches the whole form to the notice. Nothing here sets it back, so it lasts as long as
      // this component stays mounted.
      if (failure instanceof UnavailableError) setDisabled(true);
      else setError(scheduledErrorText(action, failure));
      // Only a failed creation can mark the preview as stale. The card then stays open, showing
      // the error and offering a new review.
      if (action === "create" && isPreviewStale(failure)) setStale(true);
    } finally {
      setBusy(false);
    }
  };
  const review = () => {
    const input: ScheduledTaskPreviewInput = {
      ...{ instructions: texts.what.trim(), schedule: texts.when.trim(), mode, agentId },
      ...(zone.trim() && { timezone: zone.trim() }),
      scope: channelSlug ? { channelSlug } : "personal",
    };
    void send("preview", async () => {
      // The old preview is replaced only after the new one arrives. If the request fails, the card
      // keeps the old one and stays stale, so the user can try again.
      setPreview(await previewScheduledTask(input));
      setStale(false);
    });
  };
  const confirm = (id: string) => {
    // Without this guard a second click during a request could create the task twice.
    if (isBusy) return;
    // A stale id is not sent again. The form's current values make a new preview, which the user
    // has to confirm in turn.
    if (isStale) return review();
    void send("create", async () => {
      // Sends the preview id rather than the form's fields, so what was shown on the card is what
      // gets requested.
      const created = await createScheduledTaskFromPreview(id);
      // The draft goes only after creation succeeded; a failure leaves the text for another try.
      clear();
      onCreated(created);
    });
  };

  if (isDisabled)
    return (
      <div className="words">
        <h3 className="strong">{CREATING_DISABLED_TEXT}</h3>
        <p>You can still manage existing tasks here. Ask in Bot Chat to schedule one, or try again later.</p>
        <Button onClick={onCancel}>Close</Button>
      </div>
    );
  if (preview)
    return (
      <ScheduledTaskConfirmCard
        preview={preview}
        busy={isBusy}
        error={error}
        isStale={isStale}
        onConfirm={() => confirm(preview.previewId)}
        onBack={() => {
          // Error and stale mark go with the preview, since they described that one and would
          // otherwise show up on the form or the next card.
          setPreview(null);
          setError(null);
          setStale(false);
        }}
      />
    );

  const submit = (event: FormEvent) => {
    // Keeps the browser from submitting the form itself and reloading the page.
    event.preventDefault();
    // Submitting with the Enter key is checked here too, so blank text, a missing agent or a
    // running request sends nothing.
    if (canReview) review();
  };
  const { value: choices } = agents;
  const words = WORDS[mode];
  // A load error takes precedence. After that, a loaded but empty list reads "No agents
  // available", and a list that has not arrived reads "Loading agents".
  const noAgent = agents.error ? "Could not load agents" : choices ? "No agents available" : "Loading agents";
  return (
    <form className="words scheduled-form" aria-label="New scheduled task" onSubmit={submit}>
      <Segmented label="Task type" options={TYPES} value={mode} onChange={setMode} />
      <Labelled label={words.label}>
        <TextArea rows={4} autoFocus placeholder={words.text} {...field("what")} />
      </Labelled>
      <div className="scheduled-fields">
        <Labelled label="Agent">
          <Select
            options={choices?.map(({ id, name }) => ({ value: id, label: name })) ?? []}
            value={agentId}
            placeholder={noAgent}
            disabled={!choices?.length}
            onChange={setChosenId}
          />
        </Labelled>
        <Labelled label="When">
          <Field placeholder={words.when} {...field("when")} />
        </Labelled>
        <Labelled label="Timezone">
          <Field placeholder="Asia/Ho_Chi_Minh" value={zone} onChange={(event) => setZone(event.target.value)} />
        </Labelled>
      </div>
      <p className="meta">
        {channelSlug ? `This task will run in #${channelSlug}.` : "This task is private to you."} You will see exactly
        what it will do before it is created.
      </p>
      {error && (
        <p className="tone-danger" role="alert">
          {error}
        </p>
      )}
      <div className="acts">
        <Button type="submit" kind="primary" busy={isBusy} disabled={!canReview && !isBusy}>
          Review
        </Button>
        <Button onClick={cancel}>Cancel</Button>
      </div>
    </form>
  );
}
