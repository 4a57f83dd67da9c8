export { ArtifactViewerHost } from "./artifact-viewer-host";
