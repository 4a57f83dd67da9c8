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
 * Takes over a fresh first page. Who has read on beyond it keeps what they have read, as long as the two still meet.
 */
export function renewFirstPage(list: ActivityList, page: ActivityPage): ActivityList {
  const fresh = appendPage(EMPTY_LIST, page);
  const added = unlisted(list.records, fresh.records).length;
  if (list.records.length <= fresh.records.length || added === fresh.records.length) return fresh;
  return {
    records: [...fresh.records, ...unlisted(fresh.records, list.records)],
    delivered: list.delivered + added,
    total: page.total,
    hasMore: list.hasMore,
  };
}

export function addNewActivities(list: ActivityList, activities: readonly ActivityRecord[]): ActivityList {
  return { ...list, records: [...unlisted(list.records, activities), ...list.records] };
}
