/*
 * Lays out a task preview for the user to confirm or go back from. It holds no state: the parent
 * supplies the preview, the busy and error flags and both actions. Missing values are replaced by
 * readable text, so that an empty permission list or destination is stated rather than left blank.
 */
import { Button, Icon } from "@core";
import { CalendarCheck } from "lucide-react";
import type { ScheduledTaskPreview } from "../scheduled-records";
import { formatScheduleTime, previewTimingLabel } from "../scheduled-texts";

export interface ScheduledTaskConfirmCardProps {
  preview: ScheduledTaskPreview;
  /**
   * Disables Back and marks the confirm button as busy, so the preview is not dropped while a
   * request is under way.
   */
  busy: boolean;
  error: string | null;
  /** The engine no longer knows this preview: confirming makes a new one. */
  isStale: boolean;
  /**
   * Also called by the button when it reads "Review again", so the handler has to tell the two
   * cases apart itself.
   */
  onConfirm: () => void;
  onBack: () => void;
}

/** Exactly what will run, before anything exists. */
export function ScheduledTaskConfirmCard(props: ScheduledTaskConfirmCardProps) {
  const { preview, busy, error, isStale, onConfirm, onBack } = props;
  const { timezone, scheduleHuman, permissions } = preview;
  // Stands in for the schedule when there is no human wording. With both, the wording comes first
  // and this follows in small print; when it stands in, it is not repeated.
  const timing = previewTimingLabel(preview);
  return (
    <section className="ask scheduled-confirm" aria-label="Confirm scheduled task">
      <h3 className="ask-title">
        <Icon icon={CalendarCheck} />
        Confirm this task
      </h3>
      <dl className="pairs">
        <dt>Name</dt>
        <dd>{preview.name}</dd>
        <dt>Schedule</dt>
        <dd>
          {`${scheduleHuman || timing} (${timezone})`}
          {scheduleHuman && timing && <span className="meta">{` ${timing}`}</span>}
        </dd>
        <dt>Next run</dt>
        <dd>{`${formatScheduleTime(preview.nextRunAt, timezone) || "Not scheduled"} (${timezone})`}</dd>
        <dt>Instructions</dt>
        <dd className="as-written">{preview.instructions}</dd>
        <dt>Permissions</dt>
        <dd>
          {permissions.length ? (
            <ul>
              {permissions.map((permission, index) => (
                <li key={index}>{permission}</li>
              ))}
            </ul>
          ) : (
            "No standing permissions requested. The agent will ask you before using any tool that needs approval."
          )}
        </dd>
        <dt>Destination</dt>
        <dd>{preview.destination || "Private to you"}</dd>
      </dl>
      {error && (
        <p className="tone-danger" role="alert">
          {error}
        </p>
      )}
      <div className="ask-acts">
        <Button kind="primary" autoFocus busy={busy} onClick={onConfirm}>
          {isStale ? "Review again" : "Schedule it"}
        </Button>
        <Button disabled={busy} onClick={onBack}>
          Back
        </Button>
      </div>
    </section>
  );
}
