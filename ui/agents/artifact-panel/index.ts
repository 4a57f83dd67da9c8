export { ArtifactPanel, type ArtifactPanelProps } from "./artifact-panel";
export { SandboxedPreviewFrame } from "./sandboxed-preview-frame";
