import { createContext, useContext } from "react";
import {
  getCrewlineBoardColumns,
  getCrewlineRun,
  getCrewlineRunStepsPage,
  getCrewlineTask,
  listCrewlineAgents,
  listCrewlineTaskComments,
  listCrewlineTaskHistory,
  listCrewlineTaskRuns,
  listCrewlineTasks,
} from "../../../crewline";

/** Where the screens of tasks read; what they change goes to the service itself. */
export const CONSOLE_TASK_DATA_SOURCE = {
  kind: "console",
  listTasks: listCrewlineTasks,
  getBoardColumns: getCrewlineBoardColumns,
  listAgents: listCrewlineAgents,
  getTask: getCrewlineTask,
  listTaskComments: listCrewlineTaskComments,
  listTaskRuns: listCrewlineTaskRuns,
  listTaskHistory: listCrewlineTaskHistory,
  getRun: getCrewlineRun,
  getRunStepsPage: getCrewlineRunStepsPage,
};

export type TaskDataSource = typeof CONSOLE_TASK_DATA_SOURCE;

/** A screen can give everything that it shows another source. */
export const TaskDataSourceContext = createContext<TaskDataSource>(CONSOLE_TASK_DATA_SOURCE);

export const useTaskDataSource = (): TaskDataSource => useContext(TaskDataSourceContext);
