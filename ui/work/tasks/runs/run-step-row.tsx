/*
 * Draws one step of a run as a list item: type, title, status, duration and time of day. The short
 * form stops there; the whole form adds the step's output and says if it was truncated.
 */
import { dateFormat, TextParts, timeText } from "@core";
import { type CrewlineRunStep, RUN_STEP_TYPE_LABELS, UNKNOWN_LABEL } from "../../../crewline";
import { formatStepDuration, RUN_STEP_STATUS_LABELS, runStepTone, STEP_TONE_CLASSES } from "./run-words";

/**
 * One shared formatter for all rows, with hours, minutes and seconds.
 */
const TIME_OF_DAY = dateFormat("en-GB", { hour: "2-digit", minute: "2-digit", second: "2-digit" });

/**
 * The test id is set in the whole form only, so a search for it does not find the short rows.
 */
export function RunStepRow({ step, whole = false }: { step: CrewlineRunStep; whole?: boolean }) {
  const { stepType, title, status, durationMs, createdAt, text, truncated } = step;
  // The dot and the status word share this class, so their colours cannot differ.
  const tone = STEP_TONE_CLASSES[runStepTone(status)];
  return (
    <li data-testid={whole ? "cwl-run-step" : undefined}>
      <span className={`task-step-dot ${tone}`}>
        <i className="dot" />
      </span>
      <span className="faint">{stepType === "unknown" ? UNKNOWN_LABEL : RUN_STEP_TYPE_LABELS[stepType]}</span>
      <span className="cut mono" title={title}>
        {title}
      </span>
      <span className={tone}>{RUN_STEP_STATUS_LABELS[status]}</span>
      <span className="task-step-end">{formatStepDuration(durationMs)}</span>
      <time className="task-step-end" dateTime={createdAt}>
        {timeText(TIME_OF_DAY, createdAt)}
      </time>
      {whole && text && (
        <pre className="output">
          <TextParts text={text} />
        </pre>
      )}
      {whole && truncated && <span className="meta task-step-more">Truncated.</span>}
    </li>
  );
}
