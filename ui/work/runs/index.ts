export { RunDetailPage, RunHost } from "./run-detail-page";
export { RunRecordLoader } from "./run-record-loader";
