import { desktop } from "../../shell";
import { secretsForApp } from "../secrets/app-secret-store";

/** The app id under which the task board keeps the token of a directly reached service; its server id is the base URL. */
export const CREWLINE_APP = "qor.crewline";

/** The page never holds this token: the shell adds it to the page's own requests to that service. */
export async function handBearerToShell(): Promise<void> {
  const [entry] = Object.entries(await readableSecrets());
  desktop().setPageBearer(entry ? { baseUrl: entry[0], token: entry[1] } : null);
}

/** A token that cannot be read must not go on being sent. The page learns of it from the service's refusal. */
async function readableSecrets(): Promise<Record<string, string>> {
  try {
    return await secretsForApp(CREWLINE_APP);
  } catch {
    return {};
  }
}
