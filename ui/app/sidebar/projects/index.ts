export * from "./folder-bindings";
export * from "./project-palette-entries";
export { ProjectShell, type ProjectShellProps } from "./project-shell";
export * from "./use-project-controller";
