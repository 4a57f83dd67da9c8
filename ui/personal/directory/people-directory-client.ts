/*
 * Loads one page of the people directory, with the URL and the parser shared with the channels
 * code.
 */
import { requestJson } from "@core";
import {
  buildPeopleDirectoryUrl,
  type PeopleDirectoryPage,
  type PeopleDirectoryQuery,
  parsePeopleDirectoryPage,
} from "../../channels";
import { refusalOf } from "../frame";

const TIMEOUT_MS = 15_000;

export const loadPeopleDirectory = (query: PeopleDirectoryQuery): Promise<PeopleDirectoryPage> =>
  requestJson(buildPeopleDirectoryUrl(query), {
    timeout: TIMEOUT_MS,
    // Passes on the status alone, with null as the second argument.
    refusal: (status) => refusalOf("load the people directory")(status, null),
    parse: parsePeopleDirectoryPage,
  });
