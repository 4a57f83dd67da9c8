export { appendUniqueById } from "../frame";
export * from "./artifact-kinds";
export * from "./artifact-list";
export { formatFileListSize } from "./file-texts";
export { FilesHost } from "./files-page";
