import { createHmac, randomUUID, timingSafeEqual } from "node:crypto";
import { z } from "zod";

const claims = z.discriminatedUnion("kind", [
  z.object({
    kind: z.literal("user"),
    sub: z.string(),
    role: z.string(),
    /** The sign-in that this one renews; the first is a sign-in of its own. */
    sign_in: z.string().optional(),
    /** How many passwords its person had had before, when it was made. */
    passwords_before: z.number().default(0),
    jti: z.string(),
    exp: z.number(),
  }),
  z.object({ kind: z.literal("admin"), exp: z.number() }),
  /** For the tools of one turn that is worked on elsewhere. */
  z.object({ kind: z.literal("relay"), sub: z.string(), exp: z.number() }),
  /** A sign-in with Slack that was begun, with what proves who began it. */
  z.object({ kind: z.literal("slack"), challenge: z.string(), exp: z.number() }),
  z.object({ kind: z.literal("app"), sub: z.string(), aud: z.string(), scopes: z.array(z.string()), exp: z.number() }),
]);
export type Claims = z.infer<typeof claims>;

const encode = (value: object) => Buffer.from(JSON.stringify(value)).toString("base64url");
const header = encode({ alg: "HS256", typ: "JWT" });

export class Tokens {
  constructor(private readonly key: string) {}

  private sign(text: string): Buffer {
    return createHmac("sha256", this.key).update(text).digest();
  }

  /** `exp` of the answered token lies `seconds` ahead. Two tokens are never the same text. */
  make(content: DistributiveOmit<Claims, "exp" | "jti">, seconds: number): string {
    const now = Math.floor(Date.now() / 1000);
    const text = `${header}.${encode({ ...content, iat: now, exp: now + seconds, jti: randomUUID() })}`;
    return `${text}.${this.sign(text).toString("base64url")}`;
  }

  /** What a token of ours says, expired or not; null for any other text. */
  read(token: string): Claims | null {
    const [head, body, signature, ...rest] = token.split(".", 4);
    if (head !== header || !body || !signature || rest.length) return null;
    const given = Buffer.from(signature, "base64url");
    const expected = this.sign(`${head}.${body}`);
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) return null;
    const parsed = claims.safeParse(JSON.parse(Buffer.from(body, "base64url").toString()));
    return parsed.success ? parsed.data : null;
  }

  signInBehind(token: string): string | null {
    const claims = this.read(token);
    return claims?.kind === "user" ? signInOf(claims) : null;
  }
}

export type UserClaims = Extract<Claims, { kind: "user" }>;
export const signInOf = ({ sign_in, jti }: UserClaims): string => sign_in ?? jti;

export const isExpired = (token: Claims): boolean => token.exp * 1000 <= Date.now();

type DistributiveOmit<T, K extends PropertyKey> = T extends unknown ? Omit<T, K> : never;
