/*
 * Loads the workspace's channels through a shared query and checks their shape on arrival.
 */
import { z } from "zod";
import { sharedQuery } from "../data";
import { requestAsAdmin } from "../session";

/**
 * An unreadable slug or name becomes "", but an entry without a text `id` makes the whole answer
 * fail.
 */
const adminChannel = z.object({ id: z.string(), slug: z.string().catch(""), name: z.string().catch("") });

export type AdminChannel = z.infer<typeof adminChannel>;

const channelsAnswer = z.object({ channels: z.array(adminChannel).default([]) });

/** Every channel of the workspace, for administrators. */
export const ADMIN_CHANNELS = sharedQuery("admin channels", (_: "all", signal) =>
  requestAsAdmin("/api/admin/channels", { signal, parse: (answer) => channelsAnswer.parse(answer).channels }),
);
