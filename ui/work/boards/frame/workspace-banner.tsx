/*
 * Shows for which workspace the service answers, or why its answers are in doubt. The two parts
 * give way to each other: CrewlineWorkspace draws nothing while the context carries a warning, and
 * CrewlineWorkspaceBanner draws nothing until it is handed one.
 */
import { Banner, Icon } from "@core";
import { Info, TriangleAlert } from "lucide-react";
import { useCrewlineContext } from "../../../crewline";
import type { BoardPage } from "./use-board-page";

const WHOLE_ID = 18;

export const shortWorkspaceId = (id: string | null | undefined): string => {
  if (!id) return "unresolved";
  // An id of 18 characters stays whole; one of 19 shrinks to 13: the first eight, the ellipsis and
  // the last four.
  return id.length > WHOLE_ID ? `${id.slice(0, 8)}…${id.slice(-4)}` : id;
};

/** For which workspace and as whom the service answers. */
export function CrewlineWorkspace() {
  const { context, warning } = useCrewlineContext();
  if (warning || !context) return null;
  const { workspaceId, principalKind, source, schemaVersion, asOf } = context;
  const time = new Date(asOf);
  const facts = [principalKind, source, schemaVersion];
  // An asOf that is no date would print as "Invalid Date", so the time is left out then.
  if (!Number.isNaN(time.getTime())) facts.push(time.toLocaleTimeString());
  return (
    <span className="board-context meta cut" title={workspaceId ? `Workspace ${workspaceId}` : undefined}>
      <Icon icon={Info} size="sm" />
      {"Workspace "}
      <span className="mono">{shortWorkspaceId(workspaceId)}</span>
      {` · ${facts.join(" · ")}`}
    </span>
  );
}

/** Why the service's answers are no longer trusted. */
export const CrewlineWorkspaceBanner = ({ warning }: Pick<BoardPage, "warning">) =>
  warning && (
    <Banner tone="danger" icon={TriangleAlert}>
      {warning}
    </Banner>
  );
