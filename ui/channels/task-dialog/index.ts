export * from "./agent-choices";
export * from "./crewline-client";
export { CrewlineTaskModal, type CrewlineTaskModalProps } from "./crewline-task-modal";
export * from "./task-fields";
export * from "./task-origin";
