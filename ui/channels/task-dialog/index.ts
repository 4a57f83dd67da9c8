export * from "./agent-choices";
export { CrewlineTaskModal, type CrewlineTaskModalProps } from "./crewline-task-modal";
export * from "./task-fields";
export * from "./task-origin";
