/** The task boards' service: how it is asked, what it holds, and the words for that. It has no screens of its own. */

export * from "./operations";
export * from "./records";
export {
  type CrewlineWorkload,
  MY_WORK_BUCKETS,
  type MyCrewlineWork,
  type MyWorkBucket,
  type MyWorkBucketKey,
  parseCrewlineWorkload,
  parseMyCrewlineWork,
} from "./records/work";
export * from "./shown";
export * from "./transport";
export * from "./watch";
export * from "./words";
