export { FilesHost } from "./files-page";
