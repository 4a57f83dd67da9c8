import { localStore, readStoredJson, recordOf, textOf } from "@core";
import type { TextDraft } from "../frame";
import { type ChannelConfigFile, type ConfigPlace, type ConfigText, readConfigFile } from "./config-files";

/** What was not saved when its writer went elsewhere, or the program ended. It waits until they come back. */
export function configDraft({ slug, file }: ConfigPlace): TextDraft<ConfigText, ChannelConfigFile> {
  const key = `config-draft:${slug}/${file}`;
  return {
    read() {
      const { text, base, sent } = recordOf(readStoredJson(key));
      const [content, sentContent] = [textOf(text), textOf(sent)];
      if (content === undefined) return null;
      const unanswered = sentContent === undefined ? undefined : { content: sentContent };
      return { text: { content }, base: readConfigFile(base), sent: unanswered };
    },
    keep(writing) {
      const { text, base, sent } = writing ?? {};
      localStore.set(key, text ? JSON.stringify({ text: text.content, base, sent: sent?.content }) : null);
    },
  };
}
