/*
 * Signs people in with a password, renews their tokens, changes passwords, and makes short-lived
 * tokens for outside tools and for the administrator. Both places that test a person's password go
 * through guesses, which limits wrong tries, but under different names, so wrong tries at signing
 * in do not count against somebody who is signed in already.
 */
import { z } from "zod";
import { type Api, bearerOf } from "../core/api";
import { hashPassword, matchesPassword, sameText } from "../core/passwords";
import { notAllowed, Refusal, signedOut } from "../core/refusal";
import { signInOf } from "../core/tokens";
import type { Engine } from "../engine";
import { accountOf, type Person } from "../people/people";
import { guesserOf } from "./guesses";

const day = 24 * 60 * 60;

/** Renews a sign-in, or is a new one. */
export const userToken = ({ tokens }: Engine, { id, role, passwords_before }: Person, sign_in?: string): string =>
  tokens.make({ kind: "user", sub: id, role, passwords_before, sign_in }, day);

/** Outside tools that a person opens from the client, with what each may be allowed. */
const outsideTools = new Map([
  ["dev.tamberlyn.skarvel", ["claw.control"]],
  ["dev.tamberlyn.wiki", ["wiki.read", "wiki.write"]],
]);

export function registerSignIn(api: Api, engine: Engine): void {
  const { people, tokens, secrets, guesses } = engine;

  api.open("POST /api/auth/login", async ({ body, request }) => {
    const { email, password } = body({ email: z.string().max(320), password: z.string() });
    const person = people.byEmail(email);
    const hash = person?.password_hash ?? null;
    // Without an account the hash is null and the check is still made, so an unknown address goes
    // the same way as a known one and ends in the same message.
    const guess = { name: guesserOf(request, email), password, hash };
    const matches = await guesses.check(guess, () => matchesPassword(password, hash));
    if (!person || !matches) throw new Refusal(400, "The e-mail address or the password is wrong.");
    // Told only after the right password, so whoever merely knows the address does not learn that
    // the account is disabled.
    if (person.status !== "active") throw notAllowed("This account is disabled.");
    people.noteSignIn(person.id, false);
    return { token: userToken(engine, person), user: accountOf(person) };
  });

  // The old token stays good: host, sockets and pages renew theirs independently.
  api.open("POST /api/auth/refresh", ({ body }) => {
    const old = tokens.read(body({ token: z.string() }).token);
    // Tokens of the other kinds, for tools and for the administrator, cannot be renewed here.
    const person = old?.kind === "user" ? people.signedIn(old) : undefined;
    if (old?.kind !== "user" || !person) throw signedOut();
    // Hands on the sign-in of the old token, so renewing continues it and does not begin a new
    // one.
    return { token: userToken(engine, person, signInOf(old)), user: accountOf(person) };
  });

  api.user("GET /api/auth/me", ({ person }) => ({ user: accountOf(person) }));

  /** Whose password is being changed: each takes long in threads that everybody's long lists need too. */
  const changing = new Set<string>();
  api.user("PUT /api/auth/me", async ({ person, body, request }) => {
    const { password, currentPassword } = body({ password: z.string(), currentPassword: z.string().nullish() });
    // The hash may be null; no current password is asked for then.
    const { id, password_hash: hash } = person;
    if (changing.has(id)) throw new Refusal(429, "Your password is being changed already. Try again in a moment.");
    // Added before anything is awaited, so a second request for the same person meets it.
    changing.add(id);
    try {
      // Strangers who try their password do not keep them from changing it.
      const guess = { name: `signed in ${id}`, password: currentPassword ?? "", hash };
      // 403 and not 401, which would make the client renew its token and try again.
      if (hash && !(await guesses.check(guess, () => matchesPassword(guess.password, hash))))
        throw notAllowed("The current password is wrong.");
      if (password.length < 8) throw new Refusal(400, "A password needs at least 8 characters.");
      people.setPassword(id, await hashPassword(password), tokens.signInBehind(bearerOf(request)));
    } finally {
      // Also after a refusal, or one wrong password would block further changes until a restart.
      changing.delete(id);
    }
    // Reached only once the new password is set; a refusal above leaves the lines alone.
    engine.lines.endOf(id);
    return {};
  });

  api.user("POST /api/auth/app-token", ({ person, body }) => {
    const { audience, scopes, ttlSeconds } = body({
      audience: z.string(),
      scopes: z.array(z.string()),
      ttlSeconds: z.number().default(3600),
    });
    const allowed = outsideTools.get(audience);
    if (!allowed || !scopes.every((scope) => allowed.includes(scope)))
      throw notAllowed("This tool may not sign in with your account.");
    // Whole seconds from one minute to one hour: 10 becomes 60, 90.7 becomes 90 and 86,400 becomes
    // 3600. The client is told the value after this, not the one it asked for.
    const expiresIn = Math.min(3600, Math.max(60, Math.floor(ttlSeconds)));
    return { token: tokens.make({ kind: "app", sub: person.id, aud: audience, scopes }, expiresIn), expiresIn };
  });

  api.open("POST /api/admin/login", ({ body }) => {
    const { secret } = body({ secret: z.string().min(1).max(4096) });
    if (!sameText(secret, secrets.adminSecret)) throw notAllowed("This is not the administrator's secret.");
    // Eight hours, a third of what a person's token gets.
    return { token: tokens.make({ kind: "admin" }, day / 3) };
  });
}
