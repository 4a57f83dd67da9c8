/*
 * Starts the sample engine three times over one data folder and counts the password comparisons of
 * each start, to show that their outcome outlives a restart.
 */
import { expect, test, vi } from "vitest";
import { matchesPassword } from "./core/passwords";
import { openSample, signIn, temporaryFolder } from "./test-client";

// The spy counts calls while the real comparison still runs, which signing in depends on.
vi.mock("./core/passwords", { spy: true });

test("who has the common password is known at each start, and one of their own is tried only once for that", async () => {
  const dataDir = temporaryFolder();
  const start = async () => {
    vi.mocked(matchesPassword).mockClear();
    const engine = await openSample({ dataDir });
    return {
      engine,
      names: engine.people.map(({ name }) => name),
      tried: vi.mocked(matchesPassword).mock.calls.length,
    };
  };
  const { engine, names } = await start();
  const [{ name = "", password = "" } = {}] = engine.people;
  const person = await signIn(engine, name);
  const change = { currentPassword: password, password: "one of their own" };
  expect((await person.put("/api/auth/me", change)).status).toBe(200);
  await engine.close();
  // The second start tries two hashes, the changed one and the one that the others share; the
  // third tries the shared one alone.
  for (const tried of [2, 1]) {
    const next = await start();
    expect(next).toMatchObject({ names: names.slice(1), tried });
    await next.engine.close();
  }
});
