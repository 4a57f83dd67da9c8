export { ArtifactCard, type ArtifactCardProps } from "./artifact-card";
export { ArtifactChip, type ArtifactChipProps } from "./artifact-chip";
export * from "./artifact-files";
export { ARTIFACT_KINDS, type ArtifactKindLook } from "./artifact-kinds";
export * from "./artifact-record";
export { detectCodeArtifact } from "./code-artifact";
export { CodeBlock, type CodeBlockProps } from "./code-block";
export { CodeHighlightView, type CodeHighlightViewProps } from "./code-highlight-view";
export {
  type Artifact,
  type ArtifactKind,
  artifactKindOf,
  parseArtifacts,
} from "./parse-artifacts";
export * from "./sandbox-document";
export { saveText } from "./save-text";
