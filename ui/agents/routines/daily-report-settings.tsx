/*
 * Lets a person switch an agent's daily report on, choose its hour and a Slack copy, and look at a
 * preview. ReportSettings loads the settings and owns all the state; SettingsForm shows them and
 * passes back just the field that changed. A change is shown at once, then sent, and afterwards
 * merged with the answer or taken back. An answer of "disabled" to the load, a save or a preview
 * hides the whole section.
 */
import { Button, Checkbox, Select, takeAnswer } from "@core";
import { useEffect, useState } from "react";
import { DailyReportCard } from "../home-feed/daily-report-card";
import {
  type DutySettings,
  deliveryHourOptions,
  fetchDutyReport,
  fetchDutyReportSettings,
  type KnownDutySettings,
  saveDutyReportSettings,
} from "../home-feed/duty-client";
import type { DutyReport } from "../home-feed/duty-report";
import type { Fetcher } from "../home-feed/home-events";
import { openReportLink } from "../home-feed/report-link";
import { formatReportTime } from "../home-feed/report-text";
import "./routines.css";

export interface DailyReportSettingsProps {
  agentId: string;
  fetcher?: Fetcher;
  /**
   * Counted as getTimezoneOffset does, so places behind UTC are positive. The offset of this
   * device is used when it is left out.
   */
  tzOffsetMinutes?: number;
}

/** Whether and when an agent tells once a day what it did by itself. */
export const DailyReportSettings = (props: DailyReportSettingsProps) => (
  <ReportSettings key={props.agentId} {...props} />
);

/**
 * Nothing is drawn for "loading" and "disabled". With "unavailable" the section appears with a
 * notice and its preview button is off.
 */
type State = "loading" | "ready" | "disabled" | "unavailable";

/** Of one agent for all its life, so that no late answer shows under another. */
function ReportSettings({ agentId, fetcher, tzOffsetMinutes }: DailyReportSettingsProps) {
  const [state, setState] = useState<State>("loading");
  // Stays null when the first load does not succeed, and the form is drawn only once this is
  // filled.
  const [settings, setSettings] = useState<KnownDutySettings | null>(null);
  const [preview, setPreview] = useState<DutyReport | null>(null);
  const [busy, setBusy] = useState<"save" | "preview" | null>(null);
  // Tells which of the two actions failed, and so picks both the message and its test id. It is
  // cleared when the next one starts.
  const [fault, setFault] = useState<"save" | "preview" | null>(null);

  useEffect(() => {
    // What takeAnswer returns goes to React as the cleanup of this effect, so the return has to
    // stay.
    return takeAnswer(fetchDutyReportSettings(agentId, fetcher), (answer) => {
      setState(answer.state === "ok" ? "ready" : answer.state);
      if (answer.state === "ok") setSettings(answer.data);
    });
  }, [agentId, fetcher]);

  // Drops a change that comes while a request is under way, or before there are settings to
  // change.
  const save = async (changes: Partial<DutySettings>) => {
    if (!settings || busy) return;
    setFault(null);
    setBusy("save");
    // Only the next render sees the new values. In this call settings still holds the old ones,
    // which are put back if saving fails and are the base for the merge if it succeeds.
    setSettings({ ...settings, ...changes });
    const answer = await saveDutyReportSettings(agentId, changes, fetcher);
    setBusy(null);
    if (answer.state === "disabled") return setState("disabled");
    // The answer does not say when the last report was.
    setSettings(answer.state === "ok" ? { ...settings, ...answer.data } : settings);
    if (answer.state !== "ok") setFault("save");
  };
  // Only a successful answer replaces the preview, so an earlier one stays on screen when a new
  // request fails.
  const showPreview = async () => {
    setFault(null);
    setBusy("preview");
    const answer = await fetchDutyReport(agentId, fetcher);
    setBusy(null);
    if (answer.state === "disabled") setState("disabled");
    else if (answer.state === "ok") setPreview(answer.data);
    else setFault("preview");
  };

  // Has to come after all the hooks above, since React does not allow their number to change
  // between renders.
  if (state === "loading" || state === "disabled") return null;
  return (
    <section className="routines" data-testid="duty-report-settings">
      <h3 className="routines-head">
        <span className="grow">Daily report</span>
        <Button
          kind="quiet"
          small
          flush="end"
          data-testid="duty-preview-btn"
          busy={busy === "preview"}
          disabled={state !== "ready"}
          onClick={() => void showPreview()}
        >
          Preview report
        </Button>
      </h3>
      {state === "unavailable" && (
        <p className="meta" data-testid="duty-unavailable">
          Daily report settings are unavailable right now.
        </p>
      )}
      {settings && (
        <SettingsForm
          settings={settings}
          isSaving={busy === "save"}
          offset={tzOffsetMinutes ?? new Date().getTimezoneOffset()}
          onChange={(changes) => void save(changes)}
        />
      )}
      {fault && (
        <p className="tone-danger" role="status" data-testid={`duty-${fault}-error`}>
          {fault === "save" ? "Could not save this setting. Try again." : "Could not load the preview. Try again."}
        </p>
      )}
      {preview && <DailyReportCard report={preview} preview onOpenLink={openReportLink} />}
    </section>
  );
}

interface SettingsFormProps {
  settings: KnownDutySettings;
  isSaving: boolean;
  offset: number;
  onChange: (changes: Partial<DutySettings>) => void;
}

function SettingsForm({ settings, isSaving, offset, onChange }: SettingsFormProps) {
  const { enabled, hourUtc, slack, lastReportedAt } = settings;
  // Values are UTC hours and only the labels are local: at an offset of 300 the option "12:00 AM"
  // has the value "5". Select works with text, so the hour goes in through String and comes back
  // through Number.
  const hours = deliveryHourOptions(offset).map(({ utc, label }) => ({ value: String(utc), label }));
  // Hour and Slack copy are locked while the report is off, but their values stay visible.
  // Everything is locked during a save.
  return (
    <>
      <p className="meta">
        A once-a-day summary of this teammate's failed runs, decisions waiting on you and completed runs, posted in its
        Bot Chat. It only reports; it never approves anything.
      </p>
      <Checkbox
        data-testid="duty-enabled"
        checked={enabled}
        disabled={isSaving}
        onChange={(next) => onChange({ enabled: next })}
      >
        Send me a daily report
      </Checkbox>
      <div className="routines-hour">
        Deliver at
        <Select
          fit
          data-testid="duty-hour"
          aria-label="Delivery time (your local time)"
          options={hours}
          value={String(hourUtc)}
          disabled={!enabled || isSaving}
          onChange={(hour) => onChange({ hourUtc: Number(hour) })}
        />
      </div>
      <p className="meta">{`Shown in your local time. Stored as ${String(hourUtc).padStart(2, "0")}:00 UTC.`}</p>
      <Checkbox
        data-testid="duty-slack"
        checked={slack}
        disabled={!enabled || isSaving}
        onChange={(next) => onChange({ slack: next })}
      >
        Also send a Slack DM with the counts and a link
      </Checkbox>
      {lastReportedAt && <p className="meta">Last report: {formatReportTime(lastReportedAt)}</p>}
    </>
  );
}
