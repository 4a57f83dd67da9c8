let openTaskId: string | null = null;

/** The task whose details are on screen: nobody needs a notice about it. */
export const getOpenCrewlineTask = (): string | null => openTaskId;

export function setOpenCrewlineTask(taskId: string | null): void {
  openTaskId = taskId;
}
