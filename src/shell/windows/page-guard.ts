import type { CDPSession, Protocol } from "puppeteer-core";
import { letFail, type SessionSetup } from "../browser/live-page";
import type { PagePolicy } from "../types";

export interface PageBearer {
  baseUrl: string;
  token: string;
}

/**
 * Asks the policy before the page or one of its frames goes to another document, and adds the bearer to the page's own
 * requests below its address.
 */
export class PageGuard {
  private main: CDPSession | null = null;

  constructor(
    private readonly mainFrameId: string,
    private readonly policy: PagePolicy,
    /** What the host itself has the page load needs no leave. */
    private readonly isOwnAddress: (url: string) => boolean,
    private bearer: PageBearer | null,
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
    const documents: Protocol.Fetch.RequestPattern = { urlPattern: "*", resourceType: "Document" };
    if (!this.bearer) return [documents];
    return [documents, { urlPattern: `${this.bearer.baseUrl.replace(/[*?\\]/g, "\\$&")}/*` }];
  }

  private watch(session: CDPSession): void {
    session.on("Fetch.requestPaused", (event) => {
      const { requestId, request, frameId, resourceType } = event;
      const isMainFrame = frameId === this.mainFrameId;
      if (resourceType === "Document" && !this.allows(request.url + (request.urlFragment ?? ""), isMainFrame)) {
        letFail(session.send("Fetch.failRequest", { requestId, errorReason: "Aborted" }));
        if (isMainFrame) this.policy.onNavigationRefused?.(request.url + (request.urlFragment ?? ""));
        return;
      }
      const headers = isMainFrame ? this.headersWithBearer(request) : undefined;
      letFail(session.send("Fetch.continueRequest", { requestId, headers }));
    });
  }

  private allows(url: string, isMainFrame: boolean): boolean {
    return (isMainFrame && this.isOwnAddress(url)) || this.policy.allowNavigation({ url, isMainFrame });
  }

  private headersWithBearer({ url, headers }: Protocol.Network.Request): Protocol.Fetch.HeaderEntry[] | undefined {
    const entries = Object.entries(headers).map(([name, value]) => ({ name, value }));
    const isBelow = this.bearer && url.startsWith(`${this.bearer.baseUrl}/`);
    if (!isBelow || entries.some(({ name }) => name.toLowerCase() === "authorization")) return undefined;
    return [...entries, { name: "Authorization", value: `Bearer ${this.bearer?.token}` }];
  }
}
