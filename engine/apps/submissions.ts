import { z } from "zod";
import { recordsOf } from "../core/records";
import type { Store } from "../core/store";
import type { AppManifest } from "./apps";

/** An app that somebody would like to see in the catalogue. */
export interface Submission {
  id: string;
  app_id: string;
  app_name: string;
  app_version: string;
  status: "submitted" | "approved" | "rejected";
  publisher_id: string;
  submitted_by: string;
  created_at: string;
  rejection_reason: string | null;
  manifest: Record<string, unknown>;
  manifest_hash: string;
}

export const submissionsIn = (store: Store) => recordsOf<Submission>(store, "app_submission");

export type ListedSubmission = Omit<Submission, "manifest">;

/** All, without their manifests, which may be long. */
export const listSubmissions = (store: Store): ListedSubmission[] =>
  store
    .all<{ data: string }>(
      `SELECT json_remove(data, '$.manifest') AS data FROM records WHERE kind = 'app_submission'
       ORDER BY position, id`,
    )
    .map(({ data }) => JSON.parse(data));

/** Apps that come with the client answer to these. */
const RESERVED = /^(knowledge|hestomar|tamberlyn(\..*)?|dev\.tamberlyn\..*)$/i;

const words = (max: number) => z.string().trim().min(1).max(max);
const agent = z.object({ externalId: words(100), name: words(120).optional(), description: words(300).optional() });
const manifest = z.object({
  id: z
    .string()
    .max(128)
    .regex(/^[a-z0-9]+([._-][a-z0-9]+)*$/i, "is no app id")
    .refine((id) => !RESERVED.test(id), "belongs to an app that comes with the client"),
  name: words(120),
  version: z.string().regex(/^\d+\.\d+\.\d+$/, "is no version such as 1.0.0"),
  description: z.string().max(300).default(""),
  icon: z.string().max(40).optional(),
  agentCapabilities: z.object({ agents: z.array(agent).max(20).default([]) }).default({ agents: [] }),
});

/** Whatever a manifest says of its publisher: it is whoever submits it. */
export const publisherOf = (email: string): string =>
  `community.${(email.split("@")[0] ?? "").toLowerCase().replace(/[^a-z0-9]+/g, "-")}`;

/** What the catalogue says of an app, made from what was submitted; or everything that is wrong with that. */
export function readManifest(given: unknown, publisherId: string): { app: AppManifest } | { errors: string[] } {
  const result = manifest.safeParse(given);
  if (!result.success)
    return { errors: result.error.issues.map(({ path, message }) => `${path.join(".") || "manifest"}: ${message}`) };
  const { id, name, version, description, icon, agentCapabilities } = result.data;
  return {
    app: {
      ...{ id, name, version, description, commands: [] },
      publisher: { id: publisherId, verified: false },
      agents: agentCapabilities.agents,
      rail: [{ id: "home", title: name, path: `/apps/${id}`, icon }],
    },
  };
}
