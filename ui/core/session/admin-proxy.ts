import type { AdminTokenStatus } from "@shared/bridge";
import { bridge } from "./bridge";

/** Answers of these kinds have none. */
export const NO_BODY = new Set([204, 205, 304]);

let endsAt = 0;

/** Whether the host holds an administrator's credential, as far as this page knows. Nobody tells it when that runs out. */
export const adminProxy = {
  get isOpen(): boolean {
    return Date.now() < endsAt;
  },
  open(expiresAt = Number.POSITIVE_INFINITY): void {
    endsAt = expiresAt;
  },
  close(): void {
    endsAt = 0;
  },
  follow({ state, present, expiresAt }: AdminTokenStatus): void {
    if (present && state !== "locked") adminProxy.open(expiresAt);
    else adminProxy.close();
  },
  /** The host drops a credential that has expired, and that of a user who has left. */
  async followHost(): Promise<void> {
    const status = await bridge()
      ?.adminTokenStatus?.()
      .catch(() => null);
    if (status) adminProxy.follow(status);
    else adminProxy.close();
  },
};

/** Marks a request for the host's proxy, which adds the administrator's credential. Pages never hold it. */
export const ADMIN_PROXY_HEADER = "X-Qor-Admin-Proxy";

function proxyBody(body: BodyInit | null | undefined): string | Uint8Array | undefined {
  if (body == null) return undefined;
  if (typeof body === "string") return body;
  if (body instanceof URLSearchParams) return body.toString();
  if (ArrayBuffer.isView(body)) return new Uint8Array(body.buffer, body.byteOffset, body.byteLength);
  if (body instanceof ArrayBuffer) return new Uint8Array(body);
  throw new Error("Secure admin request body is not supported");
}

export interface ProxiedRequest {
  path: string;
  method: string;
  headers: Record<string, string>;
  body: BodyInit | null | undefined;
  timeout: number;
}

export async function fetchThroughAdminProxy({ body, ...request }: ProxiedRequest): Promise<Response> {
  const adminFetch = bridge()?.adminFetch;
  if (!request.path.startsWith("/") || !adminFetch) throw new Error("Secure admin request proxy is unavailable");
  const answer = await adminFetch({ ...request, body: proxyBody(body) });
  if (answer.status === 401) await adminProxy.followHost();
  return new Response(NO_BODY.has(answer.status) ? null : new Uint8Array(answer.body), {
    status: answer.status,
    statusText: answer.statusText,
    headers: answer.headers,
  });
}
