/*
 * Lets people read, save and roll back a channel's configuration files over HTTP, and passes
 * channel events on to the note taking. Reading asks only for a readable channel, while both
 * changing routes go through `forChange`, which settles rights, channel and file name before
 * anything is written. Limits of size and the numbering of versions are left to `saveConfig` and
 * `restoreConfig`.
 */
import { z } from "zod";
import { managedChannel, readableChannel, refuseClosed } from "../channels/channel-access";
import type { Api } from "../core/api";
import { notFound, Refusal } from "../core/refusal";
import type { Engine } from "../engine";
import type { Person } from "../people/people";
import {
  type ConfigFile,
  type ConfigVersion,
  configFiles,
  configHistory,
  currentConfig,
  restoreConfig,
  saveConfig,
} from "./configuration";
import { takeNotes } from "./note-taking";

/** The versioned files that steer a channel's agents. Who may read the channel reads them, its admins change them. */
export function registerConfiguration(api: Api, engine: Engine): void {
  const { store } = engine;
  engine.channelEvents.listen((channel, event) => takeNotes(engine, channel, event));

  /** `hooks.json` is a name only: hooks are kept with the workflows that they set off. */
  const fileOf = (name: string): ConfigFile | null => {
    // `find` gives back the name with its narrow type, which `includes` would not.
    const file = configFiles.find((known) => known === name) ?? null;
    if (!file && name !== "hooks.json") throw notFound("file");
    return file;
  };
  // Without a version this stays undefined and drops out of the JSON, so the reader gets an empty
  // object.
  const answerOf = (saved?: ConfigVersion) =>
    saved && { content: saved.content, version: saved.version, updated_at: saved.created_at };
  const forChange = (person: Person, slug: string, name: string) => {
    const channel = managedChannel(engine, person, slug);
    refuseClosed(engine, channel);
    const file = fileOf(name);
    // `hooks.json` can be asked for but has no versions, so a change to it ends like one to an
    // unknown name.
    if (!file) throw notFound("file");
    return { channel, file, author: { id: person.id, type: "user", name: person.name } as const };
  };

  api.user("GET /api/channels/:slug/configs/:file", ({ person, params }) => {
    const channel = readableChannel(engine, person, params.slug);
    const file = fileOf(params.file);
    const current = file && currentConfig(store, channel, file);
    return { config: answerOf(current || undefined) };
  });

  api.user("GET /api/channels/:slug/configs/:file/history", ({ person, params }) => {
    const channel = readableChannel(engine, person, params.slug);
    const file = fileOf(params.file);
    return { history: file ? configHistory(store, channel, file) : [] };
  });

  api.user("PUT /api/channels/:slug/configs/:file", ({ person, params, body }) => {
    const { channel, file, author } = forChange(person, params.slug, params.file);
    const { content, changeSummary, baseVersion } = body({
      content: z.string(),
      changeSummary: z.string().trim().max(500).nullish(),
      baseVersion: z.number().int().optional(),
    });
    // Whoever says over which version they wrote hears of a later one, in place of burying it.
    const current = currentConfig(store, channel, file);
    // A file never saved counts as version 0, so a base of 0 means "there was none yet".
    // `settings.json` starts at 1, so there 0 is already outdated. Nothing awaits between this
    // check and the save, so no other request can slip in.
    if (baseVersion !== undefined && baseVersion !== (current?.version ?? 0))
      throw new Refusal(409, "Somebody else has saved this file meanwhile.", { config: answerOf(current) });
    const { version } = saveConfig(engine, channel, file, { content, summary: changeSummary ?? "", author });
    return { version };
  });

  api.user("POST /api/channels/:slug/configs/:file/rollback/:version", ({ person, params }) => {
    const { channel, file, author } = forChange(person, params.slug, params.file);
    // Text that is no number becomes NaN, matches no stored version and ends as not found. The
    // answer holds the number of the new version: going back to 1 when 2 is the latest gives 3.
    const { version } = restoreConfig(engine, channel, file, Number(params.version), author);
    return { version };
  });
}
