/*
 * Sorts the mission's tasks under the criteria they serve, for the task list. The engine's work
 * groups come first, in their order; each task leaves a map when it is placed, and what remains at
 * the end still gets a place.
 */
import type { MissionChild, MissionProjection } from "./mission-projection";
import { cleanText } from "./mission-text";

export interface MissionChildGroup {
  /** Two groups may share it. */
  key: string;
  label: string;
  children: MissionChild[];
}

const NO_CRITERION = "__none";

/**
 * Falls back to the id when the criterion is not in the list or its text is empty.
 */
function labelOf(criterion: string | null, { criteria }: Pick<MissionProjection, "criteria">): string {
  if (!criterion) return "Not mapped to a criterion";
  const text = cleanText(criteria.find(({ id }) => id === criterion)?.text, 120);
  return text || `Criterion ${cleanText(criterion, 40)}`;
}

/** The tasks by the criterion that they serve; each stands in one group. */
export function groupMissionChildren(
  mission: Pick<MissionProjection, "children" | "criteria" | "workGroups">,
): MissionChildGroup[] {
  const left = new Map(mission.children.map((child) => [child.taskId, child]));
  const groups: MissionChildGroup[] = [];
  for (const { criterion, taskIds } of mission.workGroups) {
    // An id named by two groups stays with the first, since it is then gone from the map. An id
    // without a task adds nothing.
    const children = taskIds.flatMap((id) => {
      const child = left.get(id);
      left.delete(id);
      return child ?? [];
    });
    if (children.length) groups.push({ key: criterion ?? NO_CRITERION, label: labelOf(criterion, mission), children });
  }
  const rest = [...left.values()];
  if (rest.length === 0) return groups;
  // The rest joins the group without a criterion if there is one; otherwise it forms a last group.
  const unmapped = groups.find(({ key }) => key === NO_CRITERION);
  if (unmapped) unmapped.children.push(...rest);
  else groups.push({ key: "__rest", label: groups.length ? "Other tasks" : "Tasks", children: rest });
  return groups;
}
