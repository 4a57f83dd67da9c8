import { toolAddresses } from "../../shared/tool-addresses";
import { isPackagedApp } from "../egress/engine-url";
import { currentUser } from "../session/app-identity-broker";
import { getClawSeed } from "../store/local-store";
import { createAppTokenCookie } from "./app-token-cookie";
import type { MountPlace, SignedIn } from "./mount-place";
import { isTrustedRemoteOrigin, trustedOriginSet } from "./remote-view-policy";

const TRUSTED = trustedOriginSet(
  [toolAddresses(!isPackagedApp()).skarvel, process.env.SKARVEL_BASE_URL],
  process.env.QOR_SKARVEL_TRUSTED_ORIGINS,
);

const cookie = createAppTokenCookie({
  tag: "skarvel",
  appId: "dev.tamberlyn.skarvel",
  scopes: ["claw.control"],
  url: ({ base }) => base,
});

/**
 * Hands the user's own gateway token to the control page, under the key where that looks for it. No other origin gets it,
 * and no frame inside the page.
 */
function seedScript(base: string, token: string): string {
  if (!token) return "";
  return `if (window === window.top && location.origin === ${JSON.stringify(base)}) try {
    const scheme = location.protocol === "https:" ? "wss:" : "ws:";
    sessionStorage.setItem("openclaw.control.token.v1:" + scheme + "//" + location.host, ${JSON.stringify(JSON.stringify(token))});
  } catch {}`;
}

/** A hosted gateway knows the app token; one of the user's own knows the token that its administrator made. */
export async function signInToSkarvel(place: MountPlace, isFresh: boolean): Promise<SignedIn> {
  if (!isTrustedRemoteOrigin(place.base, TRUSTED)) {
    cookie.forget();
    return { sso: false, reason: "untrusted-origin", stamp: "" };
  }
  const seed = getClawSeed(currentUser()?.id);
  const reason = await cookie.refresh(place, isFresh);
  const planted = cookie.planted();
  return {
    sso: Boolean(planted || seed),
    reason: planted ? "ok" : seed ? "manual-token" : reason,
    stamp: `${planted} ${seed}`,
    startScript: seedScript(place.base, seed),
  };
}

export const forgetSkarvel = cookie.forget;
