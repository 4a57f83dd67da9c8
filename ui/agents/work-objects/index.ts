export { mergeWorkObject, WORK_OBJECT_CAPS, type WorkObject } from "./work-object";
export { WorkObjectCard, type WorkObjectCardProps } from "./work-object-card";
export { WorkObjectEmbed, type WorkObjectEmbedProps } from "./work-object-embed";
export { cachedWorkObject, loadWorkObject } from "./work-object-store";
