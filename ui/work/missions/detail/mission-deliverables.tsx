/*
 * Lists what a mission has produced, each artifact with an icon for its kind, a line of facts and
 * a preview that opens in place. The section takes its items from the projection, and each row
 * keeps for itself whether its preview is open. When there are no items, the counts reported
 * beside the list decide which explanation is shown.
 */
import { Button, countText } from "@core";
import { File, FileCode, FileSpreadsheet, FileText, type LucideIcon } from "lucide-react";
import { useState } from "react";
import { cleanText, formatMissionTime, humanizeCode, type MissionArtifact, type MissionProjection } from "../mission";
import { DetailItem, type MissionDetailActions, Section } from "./section";

/**
 * An artifact whose kind is not listed here gets the plain `File` icon.
 */
const ICONS: ReadonlyMap<string, LucideIcon> = new Map([
  ["markdown", FileText],
  ["report", FileText],
  ["text", FileText],
  ["csv", FileSpreadsheet],
  ["table", FileSpreadsheet],
  ["code", FileCode],
  ["patch", FileCode],
  ["html", FileCode],
]);

const KIB = 1024;

/**
 * Works in steps of 1024: 1023 gives "1023 B", 1536 gives "1.5 KB" and 1048576 gives "1.0 MB", the
 * largest unit. An unknown size gives an empty string, which the row filters out of its facts.
 */
function sizeText(bytes: number | null): string {
  if (bytes === null) return "";
  if (bytes < KIB) return `${bytes} B`;
  return bytes < KIB * KIB ? `${(bytes / KIB).toFixed(1)} KB` : `${(bytes / KIB / KIB).toFixed(1)} MB`;
}

/**
 * An empty list need not mean that nothing was made: 2 mission ids and 3 child artifacts make 5
 * reported, and the text then points to the tasks.
 */
function missingText({ missionArtifactIds, childArtifactCount }: MissionProjection["artifacts"]): string {
  const reported = missionArtifactIds.length + childArtifactCount;
  if (reported === 0) return "No deliverables yet. Results from the mission tasks appear here.";
  return `${countText(reported, "artifact")} reported, but the list is not available right now. Open a task to see them.`;
}

interface MissionDeliverablesProps {
  mission: MissionProjection;
  actions: MissionDetailActions;
}

export function MissionDeliverables({ mission: { artifacts }, actions }: MissionDeliverablesProps) {
  // A cut list of 100 items is counted as "100+"; an empty one passes `false` as its count, which
  // React leaves out.
  const { items, itemsTruncated } = artifacts;
  return (
    <Section title="Deliverables" count={items.length > 0 && `${items.length}${itemsTruncated ? "+" : ""}`}>
      {items.length === 0 && <p className="words meta">{missingText(artifacts)}</p>}
      <ul className="items">
        {items.map((artifact) => (
          <MissionDeliverableRow key={artifact.id} artifact={artifact} actions={actions} />
        ))}
      </ul>
      {itemsTruncated && (
        <p className="words meta">{`Showing the newest ${items.length}. Open a task to see the rest.`}</p>
      )}
    </Section>
  );
}

function MissionDeliverableRow({ artifact, actions }: { artifact: MissionArtifact; actions: MissionDetailActions }) {
  const [isShown, setShown] = useState(false);
  const { kind, taskId, taskKey, source } = artifact;
  const title = cleanText(artifact.title, 200) || "Untitled";
  // If nothing is left after cleaning, the row has no preview button at all.
  const preview = cleanText(artifact.preview, 500, true);
  const facts = [humanizeCode(kind), sizeText(artifact.sizeBytes), formatMissionTime(artifact.createdAt)];
  return (
    <DetailItem
      icon={ICONS.get(kind) ?? File}
      title={title}
      tag={source === "mission" ? "Mission" : taskKey}
      task={taskId ? { id: taskId, name: `Open task for ${title}`, actions } : undefined}
      end={
        preview && (
          <Button
            kind="quiet"
            small
            flush="end"
            aria-expanded={isShown}
            aria-label={`${isShown ? "Hide" : "Show"} preview of ${title}`}
            onClick={() => setShown(!isShown)}
          >
            Preview
          </Button>
        )
      }
    >
      {facts.filter(Boolean).join(" · ")}
      {isShown && <span className="output mission-preview">{preview}</span>}
    </DetailItem>
  );
}
