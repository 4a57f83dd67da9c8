/*
 * Signs somebody in through a page that plays Slack's part, as an authorization code flow with a
 * PKCE challenge. The client sends a challenge and gets an address whose state carries it; the
 * page takes e-mail and password and redirects to the client with a code; the client then trades
 * code and verifier for a user token. The state holds the challenge from step to step, while the
 * issued codes wait in one Tickets store that the routes share.
 */
import { createHash } from "node:crypto";
import { z } from "zod";
import type { Api } from "../core/api";
import { escapeHtml, sendPage } from "../core/browser-page";
import { matchesPassword, sameText } from "../core/passwords";
import { Refusal } from "../core/refusal";
import { Tickets } from "../core/tickets";
import { isExpired } from "../core/tokens";
import type { Engine } from "../engine";
import { accountOf } from "../people/people";
import { guesserOf } from "./guesses";
import { userToken } from "./sign-in";

const returnTo = "qor://auth-callback";
/**
 * A SHA-256 digest has 32 bytes, which makes 43 characters of base64url without padding. The
 * verifier is held to the same shape as the challenge.
 */
const token = z.string().regex(/^[\w-]{43}$/);

/** Sign-in with Slack. A page of the engine's own stands in for Slack's. */
export function registerSlackSignIn(api: Api, engine: Engine): void {
  const { people, secrets, guesses, tokens } = engine;
  const codes = new Tickets<{ challenge: string; userId: string }>(5 * 60);

  api.open("POST /api/slack-login/begin", ({ body, request }) => {
    const { redirect, codeChallenge } = body({ redirect: z.string(), codeChallenge: token });
    // Compared whole, not by its beginning. The later redirects are built from returnTo as well,
    // not from what was sent.
    if (redirect !== returnTo) throw new Refusal(400, "Slack cannot lead back to this address.");
    const base = request.protocol === "https" ? engine.addresses.https : engine.addresses.http;
    // It says itself what was begun: whoever begins thousands takes nobody's place.
    return {
      authorizeUrl: `${base}/sign-in/slack?state=${tokens.make({ kind: "slack", challenge: codeChallenge }, 5 * 60)}`,
    };
  });

  // Null when the state cannot be read, is of another kind or has expired. Both page routes ask,
  // since a form may lie open until its state has run out.
  const challengeOf = (state: string): string | null => {
    const begun = tokens.read(state);
    return begun?.kind === "slack" && !isExpired(begun) ? begun.challenge : null;
  };

  const form = (state: string, complaint = "") => `
    <p>The local engine stands in for Slack. Use the e-mail address of somebody in the workspace and their password.
    Those who have not chosen one use the password that the engine prints when it starts.</p>
    ${complaint && `<p role="alert">${escapeHtml(complaint)}</p>`}
    <form method="post">
      <input type="hidden" name="state" value="${escapeHtml(state)}">
      <label>E-mail <input name="email" type="email" autocomplete="username" required autofocus></label>
      <label>Password <input name="password" type="password" autocomplete="current-password" required></label>
      <button>Sign in</button> <button name="cancel" value="1" formnovalidate>Cancel</button>
    </form>`;

  api.open("GET /sign-in/slack", ({ query, reply }) => {
    const { state } = query({ state: z.string() });
    return challengeOf(state)
      ? sendPage(reply, "Sign in with Slack", form(state))
      : sendPage(reply.code(410), "Start again", "<p>This sign-in has run out. Begin anew in Tamberlyn.</p>");
  });

  api.open("POST /sign-in/slack", async ({ body, request, reply }) => {
    // E-mail and password may be absent, so that Cancel works on an empty form.
    const sent = body({
      state: z.string(),
      email: z.string().max(320).default(""),
      password: z.string().default(""),
      cancel: z.string().optional(),
    });
    const challenge = challengeOf(sent.state);
    if (!challenge)
      return sendPage(reply.code(410), "Start again", "<p>This sign-in has run out. Begin anew in Tamberlyn.</p>");
    if (sent.cancel)
      return reply.redirect(`${returnTo}?error=${encodeURIComponent("Slack sign-in was cancelled.")}`, 303);
    const person = people.byEmail(sent.email);
    const refuse = (status: number, complaint: string) =>
      sendPage(reply.code(status), "Sign in with Slack", form(sent.state, complaint));
    let isRight: boolean;
    try {
      const guess = {
        name: guesserOf(request, sent.email),
        password: sent.password,
        hash: person ? (person.password_hash ?? "the common one") : null,
      };
      isRight = await guesses.check(guess, async () => {
        const matches = await matchesPassword(sent.password, person?.password_hash ?? null);
        // The common password is for those who have none: it may not open the account of somebody who chose their own.
        return person?.password_hash ? matches : sameText(sent.password, secrets.password);
      });
    } catch (error) {
      // A refusal while the guess is checked brings back the form with its status and message, and
      // with the same state, so the person can go on from there. Other errors are passed on.
      if (error instanceof Refusal) return refuse(error.status, error.message);
      throw error;
    }
    // Unknown address, inactive account and wrong password get one answer, so the page does not
    // tell which it was. isRight alone is not enough: the common password typed with an unknown
    // address makes it true, and only the status check stops that.
    if (person?.status !== "active" || !isRight) return refuse(403, "The e-mail address or the password is wrong.");
    return reply.redirect(`${returnTo}?code=${codes.issue({ challenge, userId: person.id })}`, 303);
  });

  api.open("POST /api/slack-login/exchange", ({ body }) => {
    const { code, codeVerifier } = body({ code: z.string(), codeVerifier: token });
    const grant = codes.use(code);
    const challenge = createHash("sha256").update(codeVerifier).digest("base64url");
    const person = grant && people.byId(grant.userId);
    // The account may have ended since the code was issued, so its status counts again. Without
    // the verifier whose hash was sent at the beginning, a code yields no token.
    if (!person || grant.challenge !== challenge || person.status !== "active")
      throw new Refusal(400, "This sign-in has run out. Try again.");
    people.noteSignIn(person.id, true);
    return { token: userToken(engine, person), user: accountOf(person) };
  });
}
