export { LaterHost } from "./later-host";
