/*
 * Lays out the evidence of a run in up to four sections: verification, pull requests, capabilities
 * and provenance. Each section appears only if it has something to show, and one sentence stands
 * in when none has. The verdict of the whole verification and that of each command take their
 * colour from the same table, VERDICTS.
 */
import type { CrewlineRunEvidence, PrLink, RunVerification } from "../../../crewline";
import { UNKNOWN_LABEL } from "../../../crewline";
import { TaskSection } from "../parts/section";
import { PrChips } from "./pr-chips";
import { formatStepDuration, VERDICTS } from "./run-words";

/**
 * A verdict without a tone, such as unknown, is drawn faint.
 */
const toneClass = (verdict: keyof typeof VERDICTS) => {
  const { tone } = VERDICTS[verdict];
  return tone ? `tone-${tone}` : "faint";
};

/**
 * A missing exit code is unknown and not a failure, so undefined has to be tested before the
 * comparison with 0. Any other number, negative ones too, counts as a fail.
 */
const verdictOf = (exitCode: number | undefined) =>
  exitCode === undefined ? "unknown" : exitCode === 0 ? "pass" : "fail";

/**
 * The verdict at the top is the recorded one and is not worked out from the commands, so the two
 * may differ. Each command is keyed by its index and its place in the list, which keeps the keys
 * unique even if an index comes twice.
 */
function Verification({ verification }: { verification: RunVerification }) {
  const { verdict, source, personKey, commands, note } = verification;
  return (
    <TaskSection title="Verification" testId="cwl-run-verification">
      <div className="task-words">
        <p>
          <span className={toneClass(verdict)}>{VERDICTS[verdict].label}</span> · Source {source ?? UNKNOWN_LABEL}
          {personKey && (
            <>
              {" · "}
              <span className="mono">{personKey}</span>
            </>
          )}
        </p>
        <ul className="task-checks">
          {commands.map(({ index, command, exitCode, durationMs }, at) => (
            <li key={`${index}.${at}`}>
              <span className="mono cut" title={command}>
                {command}
              </span>
              <span className={toneClass(verdictOf(exitCode))}>Exit {exitCode ?? UNKNOWN_LABEL}</span>
              <span className="task-step-end">{formatStepDuration(durationMs)}</span>
            </li>
          ))}
        </ul>
        {note && <pre className="output">{note}</pre>}
      </div>
    </TaskSection>
  );
}

/** What there is to judge a run by. */
export function RunEvidenceTab({ evidence, prs }: { evidence: CrewlineRunEvidence; prs: readonly PrLink[] }) {
  const { verification, capabilitiesUsed, deliverable, contextSnapshotSha, capabilityPackDigest } = evidence;
  // Pairs of name and value in the order they are shown. The filter drops those that are undefined
  // or empty, so the length tells whether the section is needed at all.
  const origins = [
    ["Deliverable", deliverable],
    ["Context snapshot", contextSnapshotSha],
    ["Capability pack", capabilityPackDigest],
  ].filter(([, value]) => value);
  // The lengths are summed so that a single entry in one of the three lists is enough to go on.
  // This must test the same things as the sections below, or the tab could end up blank.
  if (!verification && prs.length + capabilitiesUsed.length + origins.length === 0)
    return <p className="task-words meta">No evidence recorded for this run.</p>;
  return (
    <div className="task-parts">
      {verification && <Verification verification={verification} />}
      {prs.length > 0 && (
        <TaskSection title="Pull requests" testId="cwl-run-evidence-prs">
          <div className="task-words">
            <PrChips prs={prs} />
          </div>
        </TaskSection>
      )}
      {capabilitiesUsed.length > 0 && (
        <TaskSection title="Capabilities used">
          <ul className="task-words mono">
            {capabilitiesUsed.map((name) => (
              <li key={name}>{name}</li>
            ))}
          </ul>
        </TaskSection>
      )}
      {origins.length > 0 && (
        <TaskSection title="Provenance">
          <dl className="task-words pairs">
            {origins.map(([name, value]) => (
              <div key={name}>
                <dt>{name}</dt>
                <dd className="mono">{value}</dd>
              </div>
            ))}
          </dl>
        </TaskSection>
      )}
    </div>
  );
}
