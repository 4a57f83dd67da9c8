/*
 * Plays a launch with a stored token and records, in order, each refresh, connection and
 * scheduling that follows. The stored token sits in an object that the session's functions share,
 * so a renewal or a sign-out shows in the next read.
 */
import { expect, it } from "vitest";
import { createRealtimeStart } from "./stored-session";

/**
 * Only the middle part carries data. Without `exp` the JSON text is `{}`, which makes a token
 * without an end.
 */
const tokenThatEnds = (exp?: number) => `h.${Buffer.from(JSON.stringify({ exp })).toString("base64url")}.s`;
/**
 * `exp` counts seconds, hence the division: this token has a minute left and the next ended a
 * minute ago.
 */
const valid = tokenThatEnds(Date.now() / 1000 + 60);
const expired = tokenThatEnds(Date.now() / 1000 - 60);

function launch(stored: string | null, answer = { ok: false, invalid: false }, isSignedOutMeanwhile = false) {
  const session = { stored };
  const events: string[] = [];
  const start = createRealtimeStart({
    storedToken: () => session.stored,
    async refreshToken() {
      events.push("refresh");
      // The answer itself carries no token, so the new one has to be found in the store, as after
      // a real refresh.
      if (answer.ok) session.stored = "renewed";
      return answer;
    },
    scheduleTokenRefresh: () => void events.push("schedule"),
    connect: async (token) => void events.push(`connect ${token}`),
  });
  start.prepareToken();
  // `prepareToken` has already read the token here. `connect` compares it with the store, finds
  // null there and stops.
  if (isSignedOutMeanwhile) session.stored = null;
  return start.connect().then(() => events);
}

const offline = { ok: false, invalid: false };
const renewed = { ok: true, invalid: false };
const refused = { ok: false, invalid: true };

// The lists fix the order as well: the refresh is scheduled after the connection, and while
// offline it is scheduled without one.
it.each<[string, string | null, typeof offline, string[]]>([
  ["a valid token", valid, offline, [`connect ${valid}`, "schedule"]],
  ["a token without an end", tokenThatEnds(), offline, [`connect ${tokenThatEnds()}`, "schedule"]],
  ["no token", null, offline, []],
  ["an expired token that is renewed", expired, renewed, ["refresh", "connect renewed", "schedule"]],
  ["an expired token that the engine refuses", expired, refused, ["refresh"]],
  ["an expired token while offline", expired, offline, ["refresh", "schedule"]],
  ["a token that cannot be read", "a.%%%.c", offline, []],
])("starts with %s", async (_, stored, answer, events) => {
  expect(await launch(stored, answer)).toEqual(events);
});

it("opens no socket for a user who has signed out meanwhile", async () => {
  expect(await launch(valid, offline, true)).toEqual([]);
});
