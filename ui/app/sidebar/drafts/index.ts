export { DraftsView, type DraftsViewProps } from "./drafts-view";
export { useChannelDrafts } from "./use-channel-drafts";
