import { fetchWithTimeout, userHeaders } from "@core";
import {
  buildPeopleDirectoryUrl,
  type PeopleDirectoryPage,
  type PeopleDirectoryQuery,
  parsePeopleDirectoryPage,
} from "../../channels";
import { bodyOf, SESSION_EXPIRED_TEXT, StatusError } from "../frame";

const TIMEOUT_MS = 15_000;

export class PeopleDirectoryError extends StatusError {
  override name = "PeopleDirectoryError";
}

export async function loadPeopleDirectory(query: PeopleDirectoryQuery): Promise<PeopleDirectoryPage> {
  const answer = await fetchWithTimeout(buildPeopleDirectoryUrl(query), {
    headers: userHeaders(),
    timeout: TIMEOUT_MS,
  });
  const { ok, status } = answer;
  if (status === 401) throw new PeopleDirectoryError(SESSION_EXPIRED_TEXT, status);
  if (!ok) throw new PeopleDirectoryError(`Could not load the people directory (HTTP ${status}).`, status);
  return parsePeopleDirectoryPage(await bodyOf(answer));
}
