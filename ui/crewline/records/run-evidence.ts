/*
 * Gathers what a run says about its own work: the checks it made, the capabilities it used,
 * digests, a deliverable and an error. Nothing is taken as sent: texts are cut to a length,
 * numbers must lie within bounds and digests must match a pattern. What fails is left out on its
 * own, so one bad member does not cost the rest. The run's parser calls the one for the
 * verification, which can also be used alone.
 */
import { boundedInt, clampRunText, cleanShortText, matching, plainObject } from "./run-text";

export const RUN_CAPABILITY_LIMIT = 50;
export const RUN_VERIFICATION_COMMAND_LIMIT = 20;
const DAY_MS = 86_400_000;

const VERDICTS: ReadonlyMap<string, "pass" | "fail"> = new Map([
  ["pass", "pass"],
  ["passed", "pass"],
  ["success", "pass"],
  ["fail", "fail"],
  ["failed", "fail"],
  ["failure", "fail"],
]);

function parseCommand(entry: unknown, at: number) {
  const fields = plainObject(entry);
  // An entry may be an object or the bare command. Line breaks become spaces, so that each command
  // takes one line.
  const command = clampRunText(fields ? fields["command"] : entry, 500).text?.replaceAll("\n", " ");
  if (!command) return [];
  return [
    {
      index: boundedInt(fields?.["index"], 0, 1000) ?? at,
      command,
      exitCode: boundedInt(fields?.["exitCode"], -255, 255),
      durationMs: boundedInt(fields?.["durationMs"], 0, DAY_MS),
    },
  ];
}

export type RunVerification = NonNullable<ReturnType<typeof parseRunVerification>>;

/** How the agent has tried whether its work holds. */
export function parseRunVerification(value: unknown) {
  const fields = plainObject(value);
  if (!fields) return null;
  const said = fields["verdict"];
  // " Passed" gives "pass"; other words and values that are no text give "unknown".
  const verdict = (typeof said === "string" && VERDICTS.get(said.trim().toLowerCase())) || ("unknown" as const);
  const listed: unknown[] = Array.isArray(fields["commands"]) ? fields["commands"] : [];
  // Cut after parsing, so that blank entries do not use up the limit.
  const commands = listed.flatMap(parseCommand).slice(0, RUN_VERIFICATION_COMMAND_LIMIT);
  const personKey = cleanShortText(fields["personKey"] ?? fields["person_key"], 100);
  const note = clampRunText(fields["evidence"], 2000).text;
  // A source alone is not enough to keep the record.
  if (verdict === "unknown" && commands.length === 0 && !personKey && !note) return null;
  return { verdict, source: matching(fields["source"], /^[\w.:-]{1,60}$/), commands, personKey, note };
}

function readCapabilities(value: unknown): string[] {
  // Only the first 100 entries are looked at, which bounds the work for a huge list.
  const refs = (Array.isArray(value) ? value.slice(0, 100) : []).flatMap((entry: unknown) => {
    const { ref, id, name } = plainObject(entry) ?? { ref: entry };
    return cleanShortText(ref ?? id ?? name, 200) ?? [];
  });
  // Duplicates go before the cut: 100 entries with 60 different names give 50.
  return [...new Set(refs)].slice(0, RUN_CAPABILITY_LIMIT);
}

export type CrewlineRunEvidence = ReturnType<typeof parseRunEvidence>;

/** What a run leaves to judge it by. */
export function parseRunEvidence(value: unknown) {
  const run = plainObject(value) ?? {};
  const metadata = plainObject(run["metadata"]) ?? {};
  return {
    verification: parseRunVerification(run["verification"]),
    capabilitiesUsed: readCapabilities(run["capabilitiesUsed"]),
    contextSnapshotSha: matching(run["contextSnapshotSha"], /^[\da-f]{7,128}$/i),
    capabilityPackDigest: matching(run["capabilityPackDigest"], /^(sha256:)?[\da-f]{16,128}$/i),
    deliverable: matching(metadata["deliverable"], /^[a-z0-9_-]{1,40}$/),
    error: clampRunText(metadata["error"] ?? run["errorMessage"] ?? run["error_message"], 2000).text,
  };
}
