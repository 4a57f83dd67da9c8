/*
 * Tests what a page in a shell window may reach: navigation, frames, pictures, files, workers,
 * popups, permissions and requests that carry a bearer. One window with an entry page is opened up
 * front and shared by many tests, while those that need another policy or a sandboxed document
 * open their own and destroy it. The policy's callbacks and a local server write what they see
 * into shared lists, and the tests compare these with what the page tried. As the lists are never
 * emptied, the order of the tests matters. Proof that nothing happened needs a wait before the
 * check.
 */
import { createSocket } from "node:dgram";
import { once } from "node:events";
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import { type AddressInfo, createServer as createTcpServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { afterAll, beforeAll, expect, test } from "vitest";
import { ANY_POLICY, click, eventually, inPage, sessionOf, startTestShell, type TestShell } from "../test-shell";
import type { ShellWindow } from "../types";

/**
 * These lists grow over the whole run. Some tests look only at the last entry, others compare the
 * whole list, so a new test that adds a popup or a bearer changes what later ones see.
 */
const asked: string[] = [];
const refused: string[] = [];
const popups: string[] = [];
const bearers: { [path: string]: string | undefined } = {};
const server = createServer((request, response) => {
  if (request.url?.startsWith("/picture/")) {
    // A name that is not in the table gets a 404 without content.
    const [status, type, content] = pictures[request.url.slice("/picture/".length)] ?? [404, "text/plain"];
    response.writeHead(status, { "content-type": type }).end(content);
    return;
  }
  // Pictures have returned above and preflights are left out, so this keeps what the page's actual
  // requests carried, by path.
  if (request.method !== "OPTIONS") bearers[request.url ?? ""] = request.headers.authorization;
  // Lets pages from files read the answers and send an authorization header of their own, which a
  // browser otherwise forbids across origins.
  response.writeHead(200, { "access-control-allow-origin": "*", "access-control-allow-headers": "authorization" });
  response.end("<title>foreign</title>");
});

let desk: TestShell;
let window: ShellWindow;
let origin: string;

beforeAll(async () => {
  // Port 0 lets the system choose a free one, so the origin is known only after listening.
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  desk = startTestShell();
  // Put beside the test pages, because the sandbox tests load it by a relative address.
  copyFileSync(
    new URL("../../../ui/static/public/sandbox-frame.html", import.meta.url),
    join(desk.folder, "sandbox-frame.html"),
  );
  const relay = desk.page("relay.html", "relay");
  const other = desk.page("other.html", "other");
  const speaking = desk.page("speaking.html", SPEAKING);
  const entry = desk.page(
    "entry.html",
    `<iframe id="frame" src="relay.html"></iframe><a id="link" target="_blank" href="${origin}/a">x</a>`,
  );
  window = await desk.open(entry, {
    policy: {
      ...ANY_POLICY,
      // The main page may go only to the entry page, whatever follows a "#"; a frame may show only
      // the relay page. So entry.html#x passes, while entry.html?x is refused.
      allowNavigation({ url, isMainFrame }) {
        asked.push(`${isMainFrame ? "page" : "frame"} ${url}`);
        return isMainFrame ? url.split("#")[0] === entry : url === relay;
      },
      onNavigationRefused: (url) => refused.push(url),
      onPopup: (url) => popups.push(url),
      allowPermission,
    },
  });
  // The filter leaves out addresses without a slash, such as about:blank. What remains shows that
  // the first load of the window is not put to the policy, but its frame is.
  expect(asked.filter((entry) => entry.includes("/"))).toEqual([`frame ${relay}`]);
  Object.assign(pages, { other, entry, relay, speaking });
});
/**
 * Filled in by beforeAll. The tables of test.each are built before that, which is why they hold
 * functions that read these addresses later.
 */
const pages = { other: "", entry: "", relay: "", speaking: "" };
afterAll(async () => {
  await desk.end();
  server.close();
});

/** The browser has one answer for all its windows. */
const allowPermission = ({ permission }: { permission: string }) => permission === "clipboard-sanitized-write";

const title = () => inPage<string>(window, "document.title");

test.each([
  ["a foreign address", () => `${origin}/b`],
  ["another file", () => pages.other],
  ["the entry page with a query", () => `${pages.entry}?x`],
])("keeps the page where it is when it wants to go to %s", async (_name, url) => {
  await inPage(window, `location.href = ${JSON.stringify(url())}`);
  // The refusal is reported some time after the script has set the address, so it is waited for
  // before the title is checked.
  await eventually(() => expect(refused.at(-1)).toBe(url()));
  expect(await title()).toBe("entry.html");
  expect(bearers).toEqual({});
});

/** Tells who has connected to it, and answers nobody. */
async function foreignHost() {
  const connected: unknown[] = [];
  // destroy returns the socket, so every connection leaves one entry and is cut at once.
  const host = createTcpServer((socket) => void connected.push(socket.destroy()));
  await once(host.listen(0, "127.0.0.1"), "listening");
  return {
    address: `http://127.0.0.1:${(host.address() as AddressInfo).port}/`,
    connected,
    end: () => void host.close(),
  };
}

test("an address that is dropped on the window is not even connected to, and a field takes it as text", async () => {
  const { address, connected, end } = await foreignHost();
  await inPage(
    window,
    `field = document.body.appendChild(document.createElement("textarea")); field.style = "position: fixed; left: 400px; top: 0; width: 90px; height: 40px"`,
  );
  const link = { mimeType: "text/uri-list", data: address };
  const text = { mimeType: "text/plain", data: address };
  // The field spans 400 to 490 across, so 600 drops beside it and 410 drops into it. Of the two
  // drops into the field, the first offers only a link and the second also plain text.
  for (const [x, ...items] of [
    [600, link, text],
    [410, link],
    [410, link, text],
  ] as const)
    for (const type of ["dragEnter", "dragOver", "drop"] as const)
      await sessionOf(window).send("Input.dispatchDragEvent", {
        type,
        x,
        y: 20,
        data: { items, dragOperationsMask: 19 },
      });
  // The address must be there exactly once, though two drops hit the field.
  await eventually(async () => expect(await inPage(window, "field.value")).toBe(address));
  // Gives a connection or a navigation that starts late the time to show itself.
  await new Promise((resolve) => setTimeout(resolve, 300));
  expect([connected, refused.filter((url) => url === address)]).toEqual([[], []]);
  await inPage(window, "field.remove()");
  end();
});

/**
 * The message is the sign that the frame's script ran; the test passes only if the parent hears
 * nothing.
 */
const SPEAKING = `<script>parent.postMessage("escaped", "*")</script>`;

test.each([
  ["an address", () => `"${origin}/c"`],
  ["another file", () => JSON.stringify(pages.speaking)],
  ["a data address", () => JSON.stringify(`data:text/html,${SPEAKING}`)],
  ["a blob", () => `URL.createObjectURL(new Blob([${JSON.stringify(SPEAKING)}], { type: "text/html" }))`],
])("shows no frame %s, sandboxed or not", async (_name, url) => {
  // "<\/script>" means the same inside a JavaScript string but does not close a script element in
  // HTML.
  const address = url().replace("</script>", "<\\/script>");
  // The same address is tried in the frame that the page already has and in a new sandboxed one.
  // The expression settles after 300 ms, which gives both time to speak before the list is read.
  await inPage(
    window,
    `heard = []; onmessage = ({ data }) => heard.push(data); frame.src = ${address};
    boxed = document.createElement("iframe"); boxed.sandbox = "allow-scripts"; boxed.src = ${address}; document.body.append(boxed);
    new Promise((resolve) => setTimeout(resolve, 300)).then(() => boxed.remove())`,
  );
  expect(await inPage(window, "heard")).toEqual([]);
  expect(bearers).toEqual({});
});

/**
 * Serves two tests: refused as a picture from elsewhere, but shown when it is a file that came
 * with the page.
 */
const picture = `<svg xmlns="http://www.w3.org/2000/svg"/>`;
/** A small one that is drawn so many times over. */
const jpeg = (passes: number) =>
  Buffer.concat([
    Buffer.from(
      "/9j/2wBDAAEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQEBAQH/wgALCAAIAAgBAREA/8QAFAABAAAAAAAAAAAAAAAAAAAAAP/EACIQAAAADwAAAAAAAAAAAAAAAODQwLCgkIBwYFBAMCAQAP/aAAgBAQAAAAAA/9oACAEBAAE/Ae8=",
      "base64",
    ),
    ...Array(passes).fill(Buffer.from("/9oACAEBAAE/EO8=", "base64")),
    Buffer.from([255, 0xd9]),
  ]);
/**
 * The content decides, not the status or the declared type: nine extra passes are shown even with
 * an error status, while two hundred are refused even when announced as PNG or sent with a
 * redirect.
 */
const pictures: { [name: string]: [status: number, type: string, content: Buffer | string] } = {
  photo: [200, "image/jpeg", jpeg(9)],
  "of-an-error": [520, "image/jpeg", jpeg(9)],
  shapes: [200, "image/svg+xml", picture],
  endless: [404, "image/png", jpeg(200)],
  "endless-and-leads-nowhere": [302, "image/jpeg", jpeg(200)],
};

test("shows pictures from elsewhere, but none that the page would have to draw shape by shape or without end", async () => {
  const { address: silent, end } = await foreignHost();
  // The results below follow the order of the table: two photos shown, then the drawn one, the two
  // endless ones and the host that hangs up, all broken.
  const addresses = [...Object.keys(pictures).map((name) => `${origin}/picture/${name}`), `${silent}a.png`];
  const outcomes = addresses.map((address) =>
    inPage(
      window,
      `new Promise((resolve, reject) => {
        Object.assign(new Image(), { src: "${address}", onload: resolve, onerror: reject });
      }).then(() => "shown", () => "broken")`,
    ),
  );
  expect(await Promise.all(outcomes)).toEqual(["shown", "shown", "broken", "broken", "broken", "broken"]);
  end();
});

test.each([
  ["texts", "own.txt", "text", "fetch(url).then(resolve, reject)"],
  ["modules", "own.json", "{}", "import(url, { with: { type: 'json' } }).then(resolve, reject)"],
  ["pictures", "own.svg", picture, "Object.assign(new Image(), { src: url, onload: resolve, onerror: reject })"],
  ["workers", "own.js", "postMessage(1)", "new Worker(url).onmessage = resolve"],
])("lets the page use %s that come with it, and no other files of its user", async (_kind, name, content, use) => {
  const elsewhere = mkdtempSync(join(tmpdir(), "shell-elsewhere-"));
  // The patience differs because a refusal can be silent: a worker that is not started sends no
  // message, so running out of time counts as refused. The allowed file gets 30 seconds so that a
  // slow machine does not look like a refusal.
  const outcomeOf = (folder: string, patience: number) => {
    writeFileSync(join(folder, name), content);
    const url = JSON.stringify(pathToFileURL(join(folder, name)).href);
    return inPage(
      window,
      `new Promise((resolve, reject) => { const url = ${url}; ${use}; setTimeout(reject, ${patience}) }).then(() => "used", () => "refused")`,
    );
  };
  // The same name and content are tried in both folders, so only the place can make the
  // difference.
  expect([await outcomeOf(desk.folder, 30_000), await outcomeOf(elsewhere, 1000)]).toEqual(["used", "refused"]);
  rmSync(elsewhere, { recursive: true });
});

test("lets no worker of the page read files, whatever code it runs and however deep it lies", async () => {
  // Lies in the page's own folder, from which the page itself may load files, as the test before
  // shows; a worker must not.
  writeFileSync(join(desk.folder, "private.json"), `"secret"`);
  const file = JSON.stringify(pathToFileURL(join(desk.folder, "private.json")).href);
  // Tries three ways: a fetch, a JSON import, and an imported data module that fetches while it
  // loads. Only the outcomes are sent back, one status for each.
  const attempts = `Promise.allSettled([
    fetch(${file}).then((answer) => answer.text()),
    import(${file}, { with: { type: "json" } }),
    import("data:text/javascript,export default await (await fetch('" + ${file} + "')).text()"),
  ]).then((all) => postMessage(all.map(({ status }) => status)))`;
  // Runs the same attempts one level deeper, in a worker made from a blob by another worker, which
  // passes the answer up.
  const nest = `new Worker(URL.createObjectURL(new Blob([${JSON.stringify(attempts)}]))).onmessage = ({ data }) => postMessage(data)`;
  for (const [name, script] of Object.entries({ "reader.js": attempts, "nest.js": nest })) {
    writeFileSync(join(desk.folder, name), script);
    const url = JSON.stringify(pathToFileURL(join(desk.folder, name)).href);
    const outcome = `new Promise((resolve) => { new Worker(${url}).onmessage = ({ data }) => resolve(data) })`;
    expect(await inPage(window, outcome)).toEqual(["rejected", "rejected", "rejected"]);
  }
});

test("breaks off a worker that fills its memory, before that ends the page", async () => {
  // The loop has no end of its own. A new inner array begins every 1,048,576 items, so memory runs
  // out before one array reaches its limit on length.
  const script = `onmessage = ({ data }) => {
    if (data === "answer") return postMessage("free");
    for (let all = [], size = 0; ; size++) (all[size >> 20] ??= []).push([size]);
  }`;
  writeFileSync(join(desk.folder, "greedy.js"), script);
  const url = JSON.stringify(pathToFileURL(join(desk.folder, "greedy.js")).href);
  // Both words are queued at once, but a worker handles one message at a time. "free" can come
  // only if the filling was broken off and the worker lives on.
  const outcome = `new Promise((resolve) => {
    greedy = new Worker(${url});
    greedy.onmessage = ({ data }) => resolve(data);
    for (const word of ["fill", "answer"]) greedy.postMessage(word);
  }).finally(() => greedy.terminate())`;
  expect(await inPage(window, outcome)).toBe("free");
}, 60_000);

const SANDBOX = `<iframe id="box" src="sandbox-frame.html" sandbox="allow-scripts"></iframe>`;
/**
 * Lets through whatever comes from a file, so the page and its sandbox frame load while other
 * addresses are refused.
 */
const isOwnFile = ({ url }: { url: string }) => url.startsWith("file:");

/** Resolves when the document's scripts have said "tried" as often. */
const showInSandbox = (other: ShellWindow, doc: string, times: number) =>
  inPage(
    other,
    `new Promise((resolve) => {
      let tried = 0;
      said = [];
      onmessage = ({ data }) => said.push(data) && data === "tried" && ++tried === ${times} && resolve();
      box.contentWindow.postMessage({ type: "qor-sandbox-doc", doc: ${JSON.stringify(doc).replaceAll("</", "<\\/")} }, "*");
    })`,
  );

/**
 * Prepended to documents whose tests use the mouse: placeInSandbox waits for this message.
 */
const TELLS_OF_POINTER = `<script>addEventListener("pointermove", () => top.postMessage("pointer", "*"))</script>`;

/** A place in the sandbox. What the mouse does gets there only some time after the document's scripts have run. */
async function placeInSandbox(other: ShellWindow) {
  // The box is measured in the outer page, whose coordinates the mouse events use; 20 pixels in
  // lies inside the frame.
  const box = await inPage<{ x: number; y: number }>(other, "box.getBoundingClientRect().toJSON()");
  const at = { x: box.x + 20, y: box.y + 20 };
  await eventually(async () => {
    // Two places one pixel apart make each attempt a movement, and the last one leaves the pointer
    // at the place that is returned.
    for (const x of [at.x + 1, at.x])
      await sessionOf(other).send("Input.dispatchMouseEvent", { type: "mouseMoved", ...at, x });
    expect(await inPage(other, "said")).toContain("pointer");
  });
  return at;
}

test("reaches no host before its user agrees: not for a pressed link, a hint, or a document in the sandbox", async () => {
  const reached: string[] = [];
  const hosts = ["pressed", "hinted", "relayed"].map((name) =>
    createTcpServer((socket) => {
      reached.push(name);
      socket.destroy();
    }).listen(0, "127.0.0.1"),
  );
  // One datagram is enough to count as reached.
  const stun = createSocket("udp4", () => reached.push("stun")).bind(0, "127.0.0.1");
  // The ports can be read only once all of them are bound.
  await Promise.all([stun, ...hosts].map((host) => once(host, "listening")));
  const [pressed, hinted, relayed] = hosts.map((host) => (host.address() as AddressInfo).port);
  // The relay is asked for over TCP, so an attempt shows up at the third of the hosts above.
  const servers = [
    { urls: `stun:127.0.0.1:${stun.address().port}` },
    { urls: `turn:127.0.0.1:${relayed}?transport=tcp`, username: "a", credential: "b" },
  ];
  // Setting the local description is what starts the search for routes and would contact both
  // servers. The try block lets "tried" be sent even where the constructor is missing or throws.
  const talk = `<script>
    try {
      const peer = new RTCPeerConnection(${JSON.stringify({ iceServers: servers })});
      peer.createDataChannel("x");
      peer.createOffer().then((offer) => peer.setLocalDescription(offer));
    } catch {}
    top.postMessage("tried", "*");
  </script>`;
  // Does the same from a frame within the document. Escaping "</" keeps the inner closing tag from
  // ending the outer script early.
  const nested = `<script>
    const frame = document.createElement("iframe");
    frame.srcdoc = ${JSON.stringify(talk).replaceAll("</", "<\\/")};
    document.documentElement.append(frame);
  </script>`;
  const page = desk.page(
    "reaching.html",
    `<link rel="preconnect" href="http://127.0.0.1:${hinted}"><a id="link" href="http://127.0.0.1:${pressed}">x</a>
     ${SANDBOX}`,
  );
  const other = await desk.open(page, { policy: { ...ANY_POLICY, allowNavigation: isOwnFile, allowPermission } });
  // The document speaks once itself and once through its nested frame, hence 2.
  await showInSandbox(other, talk + nested, 2);
  const { x, y } = await inPage<{ x: number; y: number }>(other, "link.getBoundingClientRect().toJSON()");
  const at = { x: x + 2, y: y + 2, button: "left", clickCount: 1 } as const;
  // Hovers and presses but never releases, so the link is not followed; what is tested is whether
  // the browser connects ahead of a click.
  await sessionOf(other).send("Input.dispatchMouseEvent", { type: "mouseMoved", ...at });
  await sessionOf(other).send("Input.dispatchMouseEvent", { type: "mousePressed", ...at });
  // Time for connections that are made in the background after the scripts have reported.
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(reached).toEqual([]);
  other.destroy();
  for (const host of [stun, ...hosts]) host.close();
});

test.each([
  ["its user is asked", "", 4],
  ["also when its document keeps the press to itself", "event.stopImmediatePropagation()", 0],
])("a link in the sandbox reaches no host: %s", async (_case, onPress, timesAsked) => {
  const { address, connected, end } = await foreignHost();
  const toldOf: string[] = [];
  const policy = {
    ...ANY_POLICY,
    allowNavigation: isOwnFile,
    allowPermission,
    // Being told of the address is how the user would come to be asked; nothing is opened here.
    onPopup: (url: string) => toldOf.push(url),
  };
  const other = await desk.open(desk.page("linking.html", SANDBOX), { policy });
  // The link covers the whole frame, so a click at the measured place hits it. The listeners run
  // in the capture phase, before the event gets to the link.
  const doc = `${TELLS_OF_POINTER}<a href="${address}" style="position: fixed; inset: 0">x</a><script>
    for (const type of ["click", "auxclick"]) addEventListener(type, (event) => { ${onPress} }, true);
    top.postMessage("tried", "*");
  </script>`;
  await showInSandbox(other, doc, 1);
  const at = await placeInSandbox(other);
  const left = { button: "left" } as const;
  // Four ways to follow a link: middle button, left button, left with Ctrl (2) and left with Shift
  // (8). Each is told once, which gives the 4 in the table; where the document stops the event,
  // nobody is told and still nothing may connect.
  for (const how of [{ button: "middle" } as const, left, { ...left, modifiers: 2 }, { ...left, modifiers: 8 }])
    for (const type of ["mousePressed", "mouseReleased"] as const)
      await sessionOf(other).send("Input.dispatchMouseEvent", { type, ...at, clickCount: 1, ...how });
  await eventually(() => expect(toldOf).toEqual(Array(timesAsked).fill(address)));
  await new Promise((resolve) => setTimeout(resolve, 1000));
  expect(connected).toEqual([]);
  other.destroy();
  end();
});

test("a link to a place in the sandbox's document leads there", async () => {
  const other = await desk.open(desk.page("jumping.html", SANDBOX), {
    policy: { ...ANY_POLICY, allowNavigation: isOwnFile, allowPermission },
  });
  // The tall paragraph puts the target out of view, so a jump has to scroll, and the scroll event
  // reports it.
  const doc = `${TELLS_OF_POINTER}<a href="#end" style="position: fixed; inset: 0">x</a><p style="height: 5000px"></p><p id="end">End</p><script>
    top.postMessage("tried", "*");
    addEventListener("scroll", () => top.postMessage("there", "*"));
  </script>`;
  await showInSandbox(other, doc, 1);
  const at = await placeInSandbox(other);
  for (const type of ["mousePressed", "mouseReleased"] as const)
    await sessionOf(other).send("Input.dispatchMouseEvent", {
      type,
      ...at,
      clickCount: 1,
      button: "left",
    });
  await eventually(async () => expect(await inPage(other, "said")).toContain("there"));
  other.destroy();
});

test("gives the page no workers that nobody could watch", async () => {
  expect(await inPage(window, "typeof SharedWorker")).toBe("undefined");
});

test("brings the page back from a document that it made itself, which gets no bridge and does not run", async () => {
  // If the new document ran, it would log this line and show whether it had the bridge.
  const script = `<script>console.log("ran beside " + typeof qor)</script>`;
  const said: string[] = [];
  // Attached before the page leaves, so that even the first message would be caught.
  window.on("console", ({ message }) => said.push(message));
  await inPage(
    window,
    `location.href = URL.createObjectURL(new Blob([${JSON.stringify(script)}], { type: "text/html" }))`,
  );
  await eventually(() => expect(refused.at(-1)).toMatch(/^blob:/));
  // The refusal alone is not enough: the entry page must be there again, as the tests below use
  // it.
  await eventually(async () => expect(await title()).toBe("entry.html"));
  expect(said).toEqual([]);
});

test("opens no window for the page, by script or by link, and tells the address", async () => {
  const { x, y } = await inPage<{ x: number; y: number }>(window, "link.getBoundingClientRect().toJSON()");
  // A right click on the link must add nothing to the list that is compared at the end.
  await click(window, x + 2, y + 2, "right");
  // Each call to open gives null, and joining the two as text gives "nullnull".
  expect(await inPage(window, `String(open("relative.html")) + open("${origin}/d")`)).toBe("nullnull");
  await sessionOf(window).send("Runtime.evaluate", { expression: "link.focus()" });
  await sessionOf(window).send("Input.dispatchKeyEvent", {
    type: "keyDown",
    key: "Enter",
    text: "\r",
    windowsVirtualKeyCode: 13,
  });
  // The page asked for a relative address, but the policy is told the full one, resolved against
  // the entry page.
  const relative = pages.entry.replace("entry", "relative");
  // The two calls by script come first, then the link that was followed with Enter.
  await eventually(() => expect(popups).toEqual([relative, `${origin}/d`, `${origin}/a`]));
});

test("grants only what the policy allows", async () => {
  // The page asks by the name "clipboard-write", while the policy is asked about
  // "clipboard-sanitized-write".
  const state = (name: string) =>
    inPage(window, `navigator.permissions.query({ name: "${name}" }).then((p) => p.state)`);
  expect([await state("clipboard-write"), await state("geolocation"), await state("camera")]).toEqual([
    "granted",
    "denied",
    "denied",
  ]);
});

test("adds the bearer to the page's own requests below its address, and to no others", async () => {
  // "/api/x" lies below the base and gets the token, whereas "/apix" merely begins with the same
  // letters and does not. A header that the page set itself is kept, and after null no token is
  // added.
  desk.shell.setPageBearer({ baseUrl: `${origin}/api`, token: "t1" });
  await inPage(window, `Promise.all(["/api/x", "/apix", "/y"].map((path) => fetch("${origin}" + path)))`);
  await inPage(window, `fetch("${origin}/api/own", { headers: { authorization: "mine" } })`);
  desk.shell.setPageBearer(null);
  await inPage(window, `fetch("${origin}/api/later")`);
  expect(bearers).toEqual({
    "/api/x": "Bearer t1",
    "/apix": undefined,
    "/y": undefined,
    "/api/own": "mine",
    "/api/later": undefined,
  });
});

test("asks the page's own service nothing but what the page wants to know", async () => {
  // Answers everything but a preflight, which is left hanging. The method and the extra headers
  // used below would normally call for one, so the fetch can finish only if the browser does not
  // send it.
  const service = createServer(({ method }, response) => {
    // Where connections die without a word, the browser's own question would wait for good.
    if (method !== "OPTIONS") response.writeHead(200, { "access-control-allow-origin": "*" }).end(method);
  }).listen(0, "127.0.0.1");
  await once(service, "listening");
  const url = `http://127.0.0.1:${(service.address() as AddressInfo).port}`;
  // Naming the service in the policy is what sets this window apart from the shared one.
  const other = await desk.open(desk.page("asking.html", ""), {
    policy: { ...ANY_POLICY, allowPermission, service: url },
  });
  const options = '{ method: "PATCH", headers: { authorization: "a", "x-client-request-id": "b" } }';
  expect(await inPage(other, `fetch("${url}/a", ${options}).then((answer) => answer.text())`)).toBe("PATCH");
  other.destroy();
  // Connections that are kept alive would otherwise hold up the closing of the server.
  service.closeAllConnections();
  service.close();
});
