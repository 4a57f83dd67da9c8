import { ENGINE_URL } from "../egress/engine-url";
import { createAppTokenCookie } from "./app-token-cookie";
import type { MountPlace, SignedIn } from "./mount-place";

/** Their sign-in pages may open a window inside the client; every other window goes to the browser. */
const SIGN_IN_HOSTS = [
  "slack.com",
  "accounts.google.com",
  "login.microsoftonline.com",
  "login.live.com",
  "github.com",
  "auth0.com",
];

/** The wiki reads its colours from there before it first paints. */
const DARK = `try { localStorage.setItem("theme", "dark"); } catch {}`;

// The wiki sends its visitors to the engine, which knows them by this cookie.
const cookie = createAppTokenCookie({
  tag: "wiki",
  appId: "dev.tamberlyn.wiki",
  scopes: ["wiki.read", "wiki.write"],
  url: () => ENGINE_URL,
  isSecure: true,
});

export async function signInToWiki(place: MountPlace, isFresh: boolean): Promise<SignedIn> {
  const reason = await cookie.refresh(place, isFresh);
  const planted = cookie.planted();
  return { sso: Boolean(planted), reason, stamp: planted, startScript: DARK };
}

export const forgetWiki = cookie.forget;

export function opensInWiki(url: string, base: string): boolean {
  if (!URL.canParse(url) || !/^https?:/i.test(url)) return false;
  const { hostname } = new URL(url);
  const isSignIn = SIGN_IN_HOSTS.some((host) => hostname === host || hostname.endsWith(`.${host}`));
  return isSignIn || hostname === new URL(base).hostname;
}
