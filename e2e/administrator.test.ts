/*
 * Takes one client from an ordinary sign-in to administrator rights, tries to get the
 * administrator's token out of it, then hands the client to another person. The tests share one
 * stage and depend on their order: the first signs in and stores the token in adminToken, the
 * second looks for it in whatever left the client, the third signs out and searches the data
 * folder. What the page could do is tried with askHost, and what the engine holds is read over its
 * own HTTP interface.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, expect, test } from "vitest";
import { askHost, fill, seesText, signIn, signOut } from "./client";
import { eventually, Stage } from "./stage";
import { systemBrowser } from "./system-browser";
import { CHANNEL_BOX, openChannel, type } from "./together-window";

const secretField = '[aria-label="Admin secret"]';
const person = (name: string) => ({ name, email: `${name}@test.example`, password: `${name}'s password` });
const [ada, bo] = [person("Ada"), person("Bo")];

/**
 * The client is started with this environment, and what it then opens outside itself can be read
 * from browser.opened().
 */
const browser = systemBrowser();
const stage = new Stage(
  { isEmpty: true, extra: { people: [ada, bo], channels: [{ name: "lab", members: [ada.email, bo.email] }] } },
  { env: browser.env },
);
afterAll(browser.forget);

/**
 * The status tells whether the client acts as administrator: 401 before the secret is accepted,
 * 200 afterwards.
 */
const askForAgents = async () => (await askHost(stage.page, "adminFetch", { path: "/api/admin/agents" })).status;
const whenConnected = (isConnected: boolean) =>
  eventually(async () => {
    const { lab } = await askHost(stage.page, "getConnectionStates");
    expect(lab === "connected").toBe(isConnected);
  });

/** What the engine has in the channel, as its author and the text. */
async function messagesInLab(): Promise<string[]> {
  // This goes to the engine's own address and not through the wire, so it works while the wire is
  // cut and adds nothing to what the client is recorded to have sent.
  const login = await fetch(`${stage.engine.url}/api/auth/login`, { method: "POST", body: JSON.stringify(bo) });
  const headers = { Authorization: `Bearer ${(await login.json()).token}` };
  const { messages } = await (await fetch(`${stage.engine.url}/api/channels/lab/messages`, { headers })).json();
  return messages.map((message: Record<string, unknown>) => `${message.author_name}: ${message.content}`);
}

/** The files of the client's folder that hold one of these texts. */
function filesWith(...texts: string[]): string[] {
  // A recursive listing has folders in it too, and reading one as a file would throw.
  const files = readdirSync(stage.client.dataFolder, { recursive: true, withFileTypes: true }).filter((file) =>
    file.isFile(),
  );
  const paths = files.map((file) => join(file.parentPath, file.name));
  return paths.filter((path) => {
    // Compared as bytes, because a database need not be readable text. Both encodings are tried,
    // since a text stored as UTF-16 has a zero byte after each plain letter and would be missed by
    // a search for UTF-8.
    const bytes = readFileSync(path);
    return texts.some((text) => bytes.includes(text) || bytes.includes(text, 0, "utf16le"));
  });
}

let adminToken = "";
/**
 * A function, because the token is known only once the first test has run; a list made here would
 * keep the initial value.
 */
const forms = () => [adminToken, Buffer.from(adminToken).toString("base64")];

test("a person becomes an administrator with the secret, and is still one after a restart", async () => {
  await signIn(stage.page, ada.email, ada.password);
  await seesText(stage.page, ada.name);
  await stage.page.evaluate(() => {
    location.hash = "#/console";
  });
  await fill(stage.page, secretField, "not the secret");
  await stage.page.keyboard.press("Enter");
  await seesText(stage.page, "Invalid admin secret");
  expect(await askForAgents()).toBe(401);

  // Signing in has brought a token as well. Looking only at what arrives from here on keeps the
  // pattern from finding that one first.
  const before = stage.wire.received().length;
  await fill(stage.page, secretField, stage.engine.adminSecret);
  await stage.page.keyboard.press("Enter");
  await stage.page.waitForSelector(secretField, { hidden: true });
  adminToken = /"token":"([^"]+)"/.exec(stage.wire.received().slice(before))?.[1] ?? "";
  expect(adminToken).not.toBe("");

  // The secret is not entered again after this, so the 200 below has to come from what the client
  // kept.
  await stage.client.stop();
  await stage.startAgain();
  await seesText(stage.page, ada.name);
  expect(await askForAgents()).toBe(200);
});

test("a page that has got hold of the administrator's token can send it nowhere", async () => {
  // The client has just been restarted, and without a connection a message would be queued instead
  // of sent.
  await whenConnected(true);
  const { client, page, wire } = stage;
  const refused = /egress-guard/;
  for (const form of forms()) {
    // A refused login answers with an error, while the other refused calls throw. The last call
    // goes through, as its text is no address; it is there to bring the token before the log.
    expect(await askHost(page, "login", ada.email, form)).toMatchObject({ error: expect.stringMatching(refused) });
    await expect(askHost(page, "adminFetch", { path: `/api/admin/agents?${form}` })).rejects.toThrow(refused);
    await expect(askHost(page, "openExternal", `https://elsewhere.example/?${form}`)).rejects.toThrow(refused);
    await expect(askHost(page, "sendMessage", "lab", form)).rejects.toThrow(refused);
    await askHost(page, "openExternal", `no address: ${form}`);
  }
  // The one place where the token belongs is cut out before the search. That it is found there
  // afterwards proves that the search looked at real traffic.
  const inItsPlace = `authorization: Bearer ${adminToken}`;
  const elsewhere = [wire.sent().replaceAll(inItsPlace, ""), client.log(), ...browser.opened(), await messagesInLab()];
  expect(forms().filter((form) => elsewhere.join("\n").includes(form))).toEqual([]);
  expect(wire.sent()).toContain(inItsPlace);
  expect(client.log()).toContain("no address: [redacted:admin-token.v1]");
});

test("who signs out leaves nothing that the next person could see or send", async () => {
  // Fetched now, as getAuth gives null once she has signed out; the search of the files at the end
  // needs it.
  const { token = "" } = (await askHost(stage.page, "getAuth")) ?? {};
  const inTheBox = () => stage.page.$eval(CHANNEL_BOX, (box) => box instanceof HTMLTextAreaElement && box.value);
  await openChannel(stage.page, "lab");
  await type(stage.page, "half a thought");
  await stage.wire.cut();
  await whenConnected(false);
  expect(await askHost(stage.page, "sendMessage", "lab", "written offline")).toMatchObject({ queued: true });
  await signOut(stage.page);
  expect(await askHost(stage.page, "getAuth")).toBeNull();
  // Mended only after signing out: earlier, the queued message could have left while its author
  // was still signed in.
  await stage.wire.mend();

  await signIn(stage.page, bo.email, bo.password);
  await openChannel(stage.page, "lab");
  expect(await askHost(stage.page, "adminTokenStatus")).toMatchObject({ state: "ready", present: false });
  expect(await inTheBox()).toBe("");
  await askHost(stage.page, "sendMessage", "lab", "hello");
  // The comparison is exact, so the waiting message would show up here if it had gone out during
  // the other person's session.
  await eventually(async () => expect(await messagesInLab()).toEqual(["Bo: hello"]));
  await signOut(stage.page);

  await signIn(stage.page, ada.email, ada.password);
  await eventually(async () => expect(await messagesInLab()).toEqual(["Bo: hello", "Ada: written offline"]));
  await openChannel(stage.page, "lab");
  expect(await inTheBox()).toBe("half a thought");
  await signOut(stage.page);
  await stage.client.stop();
  // The program has ended by now, so the search sees what it really leaves behind on the disk.
  expect(filesWith(token, adminToken, stage.engine.adminSecret, ada.password, ada.email)).toEqual([]);
});
