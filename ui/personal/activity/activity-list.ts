import type { ActivityPage, ActivityRecord } from "./activity-record";

export interface ActivityList {
  records: readonly ActivityRecord[];
  /** How many entries the engine has delivered, which is where its next page begins. */
  delivered: number;
  total: number;
  hasMore: boolean;
}

export const EMPTY_LIST: ActivityList = { records: [], delivered: 0, total: 0, hasMore: false };

const unlisted = (list: readonly ActivityRecord[], more: readonly ActivityRecord[]) => {
  const known = new Set(list.map(({ id }) => id));
  return more.filter(({ id }) => !known.has(id) && known.add(id));
};

export const appendPage = (list: ActivityList, { activities, total, hasMore }: ActivityPage): ActivityList => ({
  records: [...list.records, ...unlisted(list.records, activities)],
  delivered: list.delivered + activities.length,
  total,
  hasMore,
});

/**
 * Takes over a fresh first page. Who has read on beyond it keeps what they have read there, as long as the two still meet.
 * What the page leaves out before that has been deleted.
 */
export function renewFirstPage(list: ActivityList, page: ActivityPage): ActivityList {
  const fresh = appendPage(EMPTY_LIST, page);
  const known = new Set(fresh.records.map(({ id }) => id));
  const beyond = list.records.findLastIndex(({ id }) => known.has(id)) + 1;
  if (!page.hasMore || beyond === 0 || list.records.length <= fresh.records.length) return fresh;
  return {
    records: [...fresh.records, ...list.records.slice(beyond)],
    delivered: list.delivered + fresh.records.length - beyond,
    total: page.total,
    hasMore: list.hasMore,
  };
}

export function addNewActivities(list: ActivityList, activities: readonly ActivityRecord[]): ActivityList {
  return { ...list, records: [...unlisted(list.records, activities), ...list.records] };
}
