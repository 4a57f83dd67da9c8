/*
 * Sends changes of a channel to its API path and rewords failures for the user. Both exports
 * differ only in method, body and the words for the action.
 */
import { type JsonRequest, requestJson, safePath } from "@core";
import { inOurWords } from "../members/in-our-words";

async function changeChannel(slug: string, action: string, request: JsonRequest<unknown>): Promise<void> {
  await requestJson(safePath`/api/channels/${slug}`, request).catch((failure: unknown) => {
    // For example, a 503 while saving can read "Could not save the topic (503)".
    throw inOurWords(failure, (status) => `Could not ${action} (${status})`);
  });
}

export const saveChannelTopic = (slug: string, text: string): Promise<void> =>
  changeChannel(slug, "save the topic", { method: "PUT", json: { description: text } });

/** Takes the channel out of everybody's list; its history is kept. */
export const archiveChannel = (slug: string): Promise<void> =>
  changeChannel(slug, "archive the channel", { method: "DELETE" });
