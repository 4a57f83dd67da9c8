/*
 * Builds the address of a directory search and reads its answer into people and a cursor. Answers
 * are parsed leniently, so a malformed one gives an empty page and no exception. Pages are then
 * joined by id, and members of the channel are left out by id.
 */
import { z } from "zod";

const PAGE_SIZE = 20;
const MAX_PAGE_SIZE = 50;

// Other screens show more of an entry than this: its other fields stay.
const directoryPerson = z.looseObject({
  id: z.string(),
  name: z.string(),
  type: z.enum(["user", "agent"]),
  /** An agent's. */
  slug: z.string().optional().catch(undefined),
});

/** Somebody of the workspace, or one of its agents. */
export type DirectoryPerson = z.infer<typeof directoryPerson>;

/**
 * A missing or empty cursor becomes null, which means that there is no further page.
 */
const directoryPage = z.object({
  members: z.array(z.unknown()).catch([]),
  nextCursor: z.string().min(1).nullable().catch(null),
});

export interface PeopleDirectoryPage {
  members: DirectoryPerson[];
  nextCursor: string | null;
}

export interface PeopleDirectoryQuery {
  q: string;
  type?: DirectoryPerson["type"];
  limit?: number;
  cursor?: string | null;
}

/**
 * The limit is held between 1 and 50: 0 becomes 1 and 200 becomes 50. An empty cursor is left out
 * like null.
 */
export function buildPeopleDirectoryUrl({ q, type, limit = PAGE_SIZE, cursor }: PeopleDirectoryQuery): string {
  const wanted = new URLSearchParams({
    q: q.trim(),
    ...(type && { type }),
    limit: String(Math.min(Math.max(limit, 1), MAX_PAGE_SIZE)),
    ...(cursor && { cursor }),
  });
  return `/api/directory/people?${wanted}`;
}

export function parsePeopleDirectoryPage(answer: unknown): PeopleDirectoryPage {
  const page = directoryPage.safeParse(answer).data;
  // Each entry is parsed on its own, so a bad one is dropped without losing the rest.
  const members = page?.members.flatMap((member) => directoryPerson.safeParse(member).data ?? []) ?? [];
  return { members, nextCursor: page?.nextCursor ?? null };
}

export function mergeDirectoryMembers(
  listed: readonly DirectoryPerson[],
  { members }: Pick<PeopleDirectoryPage, "members">,
): DirectoryPerson[] {
  // Whoever is listed already keeps their place and their earlier record.
  const known = new Set(listed.map(({ id }) => id));
  return [...listed, ...members.filter(({ id }) => !known.has(id))];
}

export const excludeExistingMembers = (
  people: readonly DirectoryPerson[],
  memberIds: readonly string[],
): DirectoryPerson[] => people.filter(({ id }) => !memberIds.includes(id));
