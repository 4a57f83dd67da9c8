import type { PartitionCookies } from "../../shell";

/** Where a mount or a reload began. A sign-in asks after each wait whether that still holds. */
export interface MountPlace {
  base: string;
  cookies: PartitionCookies;
  /** The user whom the views were made for has left. */
  hasEnded(): boolean;
  /** The tool was meanwhile asked for at another address or for another user. */
  hasMoved(): boolean;
}

export interface SignedIn {
  sso: boolean;
  reason: string;
  /** Whatever the page has to be loaded anew for when it differs. */
  stamp: string;
  /** Runs before the scripts of each of the tool's documents. */
  startScript?: string;
}

export const mayPlant = (place: MountPlace): boolean => !place.hasEnded() && !place.hasMoved();

/** Plants a cookie, and takes it back when the user left while it was being planted. */
export async function plantCookie(
  place: MountPlace,
  cookie: { url: string; name: string; value: string; isHttpOnly: boolean; isSecure?: boolean },
): Promise<void> {
  if (!mayPlant(place)) return;
  await place.cookies.set({ isSecure: cookie.url.startsWith("https:"), ...cookie });
  if (place.hasEnded()) await place.cookies.remove(cookie.url, cookie.name);
}
