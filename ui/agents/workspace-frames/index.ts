export * from "./collect-workspace-frames";
export * from "./frame-kind";
export * from "./ossen-data-part";
export * from "./ossen-tool-frame";
export * from "./workspace-frame";
export * from "./workspace-frames-context";
export * from "./workspace-frames-reporter";
