import { messageOf } from "../../shared/message-of";
import { log } from "../egress/log";
import { currentUser, mintAppToken } from "../session/app-identity-broker";
import { type MountPlace, mayPlant, plantCookie } from "./mount-place";

const NAME = "qor_app_token";
/** The engine's longest, so that it backs the whole visit. */
const LIFETIME_SECONDS = 3600;

interface AppTokenCookie {
  tag: string;
  appId: string;
  scopes: string[];
  url(place: MountPlace): string;
  isSecure?: boolean;
}

/** Signs the user in to a tool with a token that the engine mints for that tool alone. The page can never read it. */
export function createAppTokenCookie({ tag, appId, scopes, url, isSecure }: AppTokenCookie) {
  let planted = "";
  return {
    planted: () => planted,
    forget(): void {
      planted = "";
    },
    /** Tells "ok", or why there is no cookie. */
    async refresh(place: MountPlace, isFresh: boolean): Promise<string> {
      try {
        const token = await mintAppToken(appId, scopes, LIFETIME_SECONDS, isFresh);
        if (!mayPlant(place)) return "ok";
        if (!token) {
          const reason = currentUser() ? "mint-failed" : "signed-out";
          planted = "";
          await place.cookies.remove(url(place), NAME);
          return reason;
        }
        await plantCookie(place, { url: url(place), name: NAME, value: token, isHttpOnly: true, isSecure });
        if (mayPlant(place)) planted = token;
        return "ok";
      } catch (error) {
        log.warn(`[${tag}] SSO cookie plant failed:`, messageOf(error));
        return "cookie-error";
      }
    },
  };
}
