/*
 * Tests how addresses are found in a text and how their cards load, against a fake engine that
 * records each request. The engine has to run, and its address has to be set globally, before the
 * tested module is imported.
 */
import { ENGINE_URL_GLOBAL } from "@shared/origins";
import { render, screen, waitFor } from "@testing-library/react";
import { afterAll, expect, it } from "vitest";
import { startFakeEngine } from "../../core/session/testing/fake-engine";

const engine = await startFakeEngine();
Reflect.set(globalThis, ENGINE_URL_GLOBAL, engine.url);
/**
 * A static import would be evaluated before the line above has set the address, hence the dynamic
 * one.
 */
const { LinkUnfurlCard, unfurlUrlsOf } = await import(".");
afterAll(engine.stop);

// Marks that end a sentence or close a markup are cut, but the same mark inside an address stays:
// `a?b=c?` loses only its last question mark. In the third row both finds come down to one
// address.
it.each([
  ["See https://example.com/docs.", ["https://example.com/docs"]],
  ["(https://example.com/a), 'https://example.com/b'", ["https://example.com/a", "https://example.com/b"]],
  ["**https://example.com/a** `https://example.com/a`", ["https://example.com/a"]],
  ["really? https://example.com/a?b=c?", ["https://example.com/a?b=c"]],
  ["ftp://example.com", []],
])("finds the addresses of %j", (text, urls) => {
  expect(unfurlUrlsOf(text)).toEqual(urls);
});

it("asks once for an address and draws its preview without an unsafe picture", async () => {
  const url = "https://example.com/docs";
  engine.answer(() => ({ json: { preview: { title: "Docs", image_url: "//elsewhere/x.png" } } }));
  const first = render(<LinkUnfurlCard url={url} />);
  const card = await screen.findByRole("link", { name: /Docs/ });
  expect(card.getAttribute("href")).toBe(url);
  expect(card.querySelector("img")).toBeNull();
  expect(card.textContent).toContain("example.com");
  first.unmount();
  render(<LinkUnfurlCard url={url} />);
  // `getByRole` does not wait, so this passes only if the second card draws from the cache on its
  // first render.
  expect(screen.getByRole("link", { name: /Docs/ })).toBeTruthy();
  expect(engine.requests).toHaveLength(1);
});

it("draws nothing where there is nothing to say", async () => {
  // Two ways to no card: a failed request counts as no preview, and a preview with a picture alone
  // has neither title nor description.
  engine.answer(({ body }) =>
    body.includes("broken") ? "drop" : { json: { preview: { image_url: "https://e.com/a.png" } } },
  );
  const { container } = render(
    <>
      <LinkUnfurlCard url="https://example.com/broken" />
      <LinkUnfurlCard url="https://example.com/only-a-picture" />
    </>,
  );
  await waitFor(() => expect(container.childElementCount).toBe(0));
});

it("asks for few of many links at a time, shows only these as loading, and asks for none that has gone", async () => {
  const asked = () => engine.requests.map(({ body }) => JSON.parse(body).url);
  const urls = Array.from({ length: 50 }, (_, place) => `https://example.com/log/${place}`);
  engine.answer(() => "hang");
  const log = render(urls.map((url) => <LinkUnfurlCard key={url} url={url} />));
  // With no answer coming, the first four requests keep all the turns. The other 46 cards wait and
  // draw nothing, which leaves four placeholders.
  await waitFor(() => expect(asked()).toEqual(urls.slice(0, 4)));
  expect(log.container.childElementCount).toBe(4);
  // Unmounting aborts all 50. The four running requests give up their turns, and the 46 in the
  // queue stop before they fetch, so the fifth request is the one for the new link.
  log.unmount();
  render(<LinkUnfurlCard url="https://example.com/next" />);
  await waitFor(() => expect(asked().slice(4)).toEqual(["https://example.com/next"]));
});
