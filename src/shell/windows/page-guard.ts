import { dirname, isAbsolute, relative, sep } from "node:path";
import { fileURLToPath } from "node:url";
import type { Protocol } from "puppeteer-core";
import type { OpenedPage } from "../browser/browser-process";
import type { DevToolsSession } from "../browser/devtools";
import { letFail, type SessionSetup } from "../browser/live-page";
import type { PagePolicy } from "../types";
import { passOnPicture } from "./pass-on-picture";

export interface PageBearer {
  baseUrl: string;
  token: string;
}

/** Below an origin or another address. */
const patternOf = (base: string) => ({ urlPattern: `${base.replace(/[*?\\]/g, "\\$&")}/*` });

/** For as long as the browser remembers it. */
const LEAVE_SECONDS = "7200";

const withoutFragment = (url: string) => url.split("#", 1)[0] ?? "";

/**
 * Asks the policy before the page or one of its frames goes to another document, keeps the page from files that do not
 * come with it, and adds the bearer to the page's own requests below its address. The program's own pages load no SVG from
 * elsewhere: one of a kilobyte can hold a million shapes, and the page stands still until all are drawn.
 */
export class PageGuard {
  private main: DevToolsSession | null = null;

  constructor(
    /** A page's main frame has the target's own id. */
    private readonly page: Pick<OpenedPage, "targetId" | "url">,
    private readonly policy: PagePolicy,
    /** What the host itself has the page load; that needs no leave. */
    private readonly ownAddress: () => string,
    private bearer: PageBearer | null,
    private readonly isOwnPage: boolean,
  ) {}

  /** The page's own session comes first. */
  readonly adopt: SessionSetup = (session) => {
    this.main ??= session;
    this.watch(session);
    return session.send("Fetch.enable", { patterns: this.patterns() });
  };

  async setBearer(bearer: PageBearer | null): Promise<void> {
    this.bearer = bearer;
    await this.main?.send("Fetch.enable", { patterns: this.patterns() });
  }

  private patterns(): Protocol.Fetch.RequestPattern[] {
    const guarded: Protocol.Fetch.RequestPattern[] = [
      { urlPattern: "*", resourceType: "Document" },
      { urlPattern: "file:*" },
    ];
    if (this.isOwnPage) guarded.push({ urlPattern: "http*", resourceType: "Image", requestStage: "Response" });
    if (this.policy.service) guarded.push(patternOf(this.policy.service));
    if (this.bearer) guarded.push(patternOf(this.bearer.baseUrl));
    return guarded;
  }

  private isOfService({ url }: Protocol.Network.Request): boolean {
    const { service } = this.policy;
    return service !== undefined && url.startsWith(`${service}/`);
  }

  /**
   * The browser asks a service for leave before most requests, and goes on waiting for the answer when the page has given up.
   * Where connections die without a word, a few such questions would hold all that the browser allows for the service.
   */
  private giveLeave(session: DevToolsSession, { requestId, request }: Protocol.Fetch.RequestPausedEvent): boolean {
    if (request.method !== "OPTIONS" || !this.isOfService(request)) return false;
    const headers = new Headers(request.headers);
    const responseHeaders = [
      { name: "Access-Control-Allow-Origin", value: "*" },
      { name: "Access-Control-Allow-Methods", value: headers.get("access-control-request-method") ?? "" },
      { name: "Access-Control-Allow-Headers", value: headers.get("access-control-request-headers") ?? "" },
      { name: "Access-Control-Max-Age", value: LEAVE_SECONDS },
    ];
    letFail(session.send("Fetch.fulfillRequest", { requestId, responseCode: 204, responseHeaders }));
    return true;
  }

  private watch(session: DevToolsSession): void {
    session.on("Fetch.requestPaused", (event) => {
      const { requestId, request, frameId, resourceType, responseHeaders } = event;
      if (this.giveLeave(session, event)) return;
      if (responseHeaders) {
        const isSvg = responseHeaders.some(({ name, value }) => /^content-type$/i.test(name) && /svg/i.test(value));
        if (isSvg) letFail(session.send("Fetch.failRequest", { requestId, errorReason: "BlockedByResponse" }));
        // The page itself reads those of its service.
        else if (this.isOfService(request)) letFail(session.send("Fetch.continueResponse", { requestId }));
        else letFail(passOnPicture(session, event));
        return;
      }
      const isMainFrame = frameId === this.page.targetId;
      if (resourceType === "Document" && !this.allows(request.url + (request.urlFragment ?? ""), isMainFrame)) {
        letFail(session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }));
        if (isMainFrame) this.policy.onNavigationRefused?.(request.url + (request.urlFragment ?? ""));
        return;
      }
      if (resourceType !== "Document" && !this.mayRead(request.url)) {
        letFail(session.send("Fetch.failRequest", { requestId, errorReason: "AccessDenied" }));
        return;
      }
      const headers = isMainFrame ? this.headersWithBearer(request) : undefined;
      letFail(session.send("Fetch.continueRequest", { requestId, headers }));
    });
  }

  private allows(url: string, isMainFrame: boolean): boolean {
    const isOwn = [this.ownAddress(), this.page.url].some((own) => withoutFragment(url) === withoutFragment(own));
    return (isMainFrame && isOwn) || this.policy.allowNavigation({ url, isMainFrame });
  }

  /** The browser lets pages that are files read every file of their user; those that come with the page are enough. */
  mayRead(url: string): boolean {
    if (!url.startsWith("file:")) return true;
    try {
      // By path: the browser writes some addresses in its own way, such as the letter of a Windows drive.
      const way = relative(dirname(fileURLToPath(this.ownAddress())), fileURLToPath(url));
      return !isAbsolute(way) && way.split(sep)[0] !== "..";
    } catch {
      return false;
    }
  }

  private headersWithBearer({ url, headers }: Protocol.Network.Request): Protocol.Fetch.HeaderEntry[] | undefined {
    const entries = Object.entries(headers).map(([name, value]) => ({ name, value }));
    const isBelow = this.bearer && url.startsWith(`${this.bearer.baseUrl}/`);
    if (!isBelow || entries.some(({ name }) => name.toLowerCase() === "authorization")) return undefined;
    return [...entries, { name: "Authorization", value: `Bearer ${this.bearer?.token}` }];
  }
}
