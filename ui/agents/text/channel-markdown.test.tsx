/*
 * Tests how a channel message written in Markdown is drawn, by looking at the resulting elements
 * and clicking on them. The cases cover what a message may bring to the page, the time that very
 * repetitive texts take, links, pictures, channels and tasks, blocks and artifacts, and replies
 * that are still coming in. They draw through one helper, which can also redraw the same view with
 * a longer text, while withoutOpenElement is tested directly on strings. Cases that need a host
 * install a fake one, and window.qor is removed after each test.
 */
import { workedMs } from "@shared/worked-ms";
import { fireEvent, render, screen, waitFor, within } from "@testing-library/react";
import { afterEach, describe, expect, it, vi } from "vitest";
import { installFakeHost } from "../../core/session/testing/fake-host";
import type { Artifact } from "../artifacts";
import { ChannelMarkdown, type ChannelMarkdownProps } from "./channel-markdown";
import { withoutOpenElement } from "./without-open-element";

/**
 * grow renders into the same root with the same props, so React can keep elements and their state;
 * the reply test below depends on that.
 */
const draw = (content: string, props: Partial<ChannelMarkdownProps> = {}) => {
  const view = render(<ChannelMarkdown content={content} {...props} />);
  const box = view.container.firstElementChild;
  if (!box) throw new Error("Nothing was drawn");
  return { box, grow: (text: string) => view.rerender(<ChannelMarkdown content={text} {...props} />) };
};

// Keeps the host of one case from being seen by the next.
afterEach(() => Reflect.deleteProperty(window, "qor"));

/** Everything that a message may bring to the page, by element. */
const ALLOWED = new Set(
  "div p span a b em strong del code pre ul ol li blockquote table thead tbody tr th td br hr img button svg path rect circle line polyline h1 h2 h3 h4 h5 h6 sup section input figure figcaption".split(
    " ",
  ),
);

it("draws no link that would lead nowhere", () => {
  // Of the five addresses only the full https one leads anywhere from a message. The others lose
  // their link but keep their words.
  const { box } = draw("[a](/channels/office) [b](#office) [c](?x=1) [d](docs/a.md) [e](https://a.example/b)");
  expect([...box.querySelectorAll("a, button")].map(({ textContent }) => textContent)).toEqual(["e"]);
  expect(box.textContent?.trim()).toBe("a b c d e");
});

describe("a hostile message", () => {
  it.each([
    ["a script link", "[a](javascript:alert(1)) [b](JaVaScRiPt:alert(1)) [c](java&#10;script:alert(1))"],
    ["a data link", "[a](data:text/html;base64,PHNjcmlwdD4=) <data:text/html,x>"],
    [
      "another computer",
      "[a](//evil.example/x) [b](/\\evil.example) [c](\\\\evil.example\\share) [d](file:///etc/passwd)",
    ],
    [
      "a picture that reports",
      "![x](//evil.example/a.png) ![y](http://evil.example/a.png) ![z](https://evil.example/a)",
    ],
    ["a picture with a program", "![x](data:image/svg+xml;base64,PHN2Zz4=) ![y](javascript:alert(1))"],
    ["nested pictures", "[![![x](https://evil.example/1)](https://evil.example/2)](javascript:alert(1))"],
    [
      "markup",
      '<img src=x onerror="alert(1)"><script>alert(1)</script><iframe src="//evil.example"></iframe><style>*{}</style>',
    ],
    ["markup in a paragraph", 'a <b onclick="x">b</b> <svg onload=alert(1)> <base href="//evil.example">'],
    ["an artifact with scripts", "<antArtifact title='x' type=\"text/html\"><script>alert(1)</script></antArtifact>"],
    [
      "a block with scripts",
      '[block:alert title="<img src=x onerror=alert(1)>" message="javascript:alert(1)"][/block]',
    ],
    ["a work link out of its form", "[a](qor://task/../../x) [b](qor://approval/%00) [c](qor://run/%zz)"],
  ])("with %s brings nothing that runs or loads by itself", (_, content) => {
    // A sample may well show up as plain text; what counts is which elements and attributes it
    // turns into.
    const { box } = draw(content);
    for (const element of box.querySelectorAll("*")) {
      // Checking against what is allowed also fails on an element that nobody thought of.
      expect(ALLOWED).toContain(element.localName);
      expect(element.getAttributeNames().filter((name) => name.startsWith("on"))).toEqual([]);
    }
    // img is among the allowed elements because pictures can be loaded on request, but none may be
    // there before somebody asks.
    expect(box.querySelectorAll("img")).toHaveLength(0);
    // Web and mail addresses pass, and so does a start with /, # or ?, unless a slash or backslash
    // follows: a browser reads "//name" as another computer.
    for (const link of box.querySelectorAll("a"))
      expect(link.getAttribute("href")).toMatch(/^(?:https?:|mailto:|[/#?](?![/\\]))/);
  });

  // The lengths are chosen so that work growing with the square of the input would run into the
  // time limit: 50,000 marks would mean 2.5 billion steps.
  it.each([
    ["quotes", ">".repeat(50_000)],
    ["lists", "- ".repeat(20_000)],
    ["lists that are set in", Array.from({ length: 400 }, (_, depth) => `${"  ".repeat(depth)}- a`).join("\n")],
    ["emphasis", "a**b".repeat(50_000)],
    ["brackets", "[a](".repeat(50_000)],
    ["closed brackets on one line", "[a]".repeat(160_000)],
    ["cells", `|a|b|\n|-|-|\n${"|c|d|\n".repeat(50_000)}`],
    ["cells that no row names", `${"|a".repeat(375)}|\n${"|-".repeat(375)}|\n${"a\n".repeat(740)}`],
    ["open artifacts", "<antArtifact ".repeat(150_000)],
    ["underlined headings", "a\n=\n".repeat(20_000)],
    ["underlined headings of another system", "a\r=\r".repeat(20_000)],
    ["headings after code that is none within markup", `<b>\n~~~\n\n${"a\n=\n".repeat(20_000)}`],
    ["headings after code that a list seems to hold", `-\ta\n  ~~~\n~~~\n${"a\n=\n".repeat(20_000)}`],
    ["headings after code that ends unseen", `~~~\n~~~\u00a0\n~~~\n${"a\n=\n".repeat(20_000)}`],
    ["quotes that end", `[x]: y\n\n${"> a\n\n".repeat(12_000)}`],
    ["paragraphs", "a\n\n".repeat(30_000)],
    ["addresses", "a@b.c ".repeat(15_000)],
    ["words after an open bracket", `[a](]) [${"b ".repeat(49_000)}`],
    ["text after open comments", `${"x<!--".repeat(1_900)}${"a ".repeat(44_000)}`],
    ["addresses of one word", `${"_www.a".repeat(1_900)}${"a".repeat(85_000)}_`],
    ["marks after an address", `http://a${"!".repeat(60_000)}a`],
  ])("with endless %s does not hold up the page", (_, content) => {
    // Taken right before drawing, so parsing and rendering both count towards the limit.
    const start = workedMs();
    const { box } = draw(content);
    expect(workedMs() - start).toBeLessThan(4000);
    // Being quick by drawing next to nothing doesn't pass.
    expect(box.textContent?.length).toBeGreaterThan(100);
  });

  // Laid out at once, these take a browser half a minute.
  it.each([
    ["letters that the fonts lack", "\u0f00a ".repeat(30_000)],
    ["open comments", "words before it <!-- ".repeat(4_500)],
    ["tasks", "TASK-1 ".repeat(14_000)],
  ])("with endless %s is laid out part by part, and whole", (_, content) => {
    const { box } = draw(content);
    // Many parts show that the text is split up for layout; the comparison after it shows that
    // splitting neither loses nor adds a character.
    expect(box.querySelectorAll(".written-part").length).toBeGreaterThan(50);
    expect(box.textContent).toBe(content);
  });
});

it("opens links through the host, with the words that name another address", () => {
  const openExternalLink = vi.fn(async () => ({ opened: true }));
  installFakeHost({ openExternalLink });
  // The words of the first link name one address and its target is another, so the host has to be
  // given both.
  draw("[https://bank.example](https://evil.example/login) and [mail](mailto:ines@weather.example)");
  const link = screen.getByRole("link", { name: "https://bank.example" });
  // fireEvent returns false when a handler has prevented the default, so the browser doesn't
  // follow the link as well.
  expect(fireEvent.click(link)).toBe(false);
  expect(openExternalLink).toHaveBeenCalledWith("https://evil.example/login", "https://bank.example");
  // The title shows the real target, whatever the words claim.
  expect(link).toHaveProperty("title", "https://evil.example/login");
  expect(link).toHaveProperty("rel", "noopener noreferrer");

  // A mail link is left to the browser: its click isn't prevented, and the host's count stays at
  // 1.
  expect(fireEvent.click(screen.getByRole("link", { name: "mail" }))).toBe(true);
  expect(openExternalLink).toHaveBeenCalledTimes(1);
});

it("loads a remote picture when asked, also inside a link, and shows its words when that fails", () => {
  const openExternalLink = vi.fn(async () => ({ opened: true }));
  installFakeHost({ openExternalLink });
  draw("[![The night](https://pictures.example/night.png)](https://evil.example)");
  // Until somebody asks, only the picture's host name and its words are shown.
  const place = screen.getByTestId("remote-image-placeholder");
  expect(place.textContent).toContain("Remote image from pictures.example - The night");
  fireEvent.click(within(place).getByRole("button", { name: "Load image" }));
  // The button stands inside a link, and its click must not open that link too.
  expect(openExternalLink).not.toHaveBeenCalled();
  const picture = screen.getByAltText("The night");
  expect(picture).toHaveProperty("src", "https://pictures.example/night.png");
  // The failure is fired by hand; afterwards the image has to be gone and its words still there.
  fireEvent.error(picture);
  expect(screen.queryByRole("img")).toBeNull();
  expect(screen.getByText("The night")).toBeTruthy();
});

describe("the words of a paragraph", () => {
  // Channels and tasks are drawn as buttons, so the texts of the buttons tell what was recognised.
  const buttons = (box: Element) => Array.from(box.querySelectorAll("button"), ({ textContent }) => textContent);

  // Numbers and colours such as #42 and #fff are no channels, nor is a name with a capital. Where
  // the known slugs are given, only those become links. The last row has the name in a heading, a
  // list item, bold and code, none of which is plain paragraph text, so nothing is linked.
  it.each([
    ["#general #gen-eral #General #fff #a1b2c3 #12345678 #42", undefined, ["#general", "#gen-eral"]],
    ["#general #random", new Set(["general"]), ["#general"]],
    [
      "qor://channel/general, qor://agent/almanac/conversation/conv_12345678 (qor://channel/general/message/m1) qor://x/y",
      undefined,
      ["#general", "Conversation with @almanac", "Message in #general"],
    ],
    ["#general/cmsg_f7a2a28db1ef #general/or-random", undefined, ["Message in #general", "#general"]],
    ["# #general\n\n- #general\n\n**#general** `#general`", undefined, []],
  ])("%j link to channels", (content, knownChannelSlugs, links) => {
    expect(buttons(draw(content, { knownChannelSlugs }).box)).toEqual(links);
  });

  it("link to tasks where tasks can be opened", () => {
    const onTaskOpen = vi.fn();
    // Only TASK-12 is in the right form and place: the others are in lower case, run on into
    // letters or stand in bold.
    const text = "See TASK-12, not task-13, TASK-14abc or **TASK-15**.";
    // Without a handler nobody could open a task, so none is offered.
    expect(buttons(draw(text).box)).toEqual([]);
    const { box } = draw(text, { onTaskOpen });
    expect(buttons(box)).toEqual(["TASK-12"]);
    fireEvent.click(within(box as HTMLElement).getByRole("button"));
    expect(onTaskOpen).toHaveBeenCalledWith("TASK-12");
  });

  it("open the channel that they name", () => {
    const chosen = vi.fn();
    // With once the listener goes after its first event and doesn't stay on the window for later
    // cases.
    window.addEventListener("qor:select-channel", (event) => event instanceof CustomEvent && chosen(event.detail), {
      once: true,
    });
    draw("Ask in #general.");
    fireEvent.click(screen.getByTitle("Go to #general"));
    expect(chosen).toHaveBeenCalledWith({ slug: "general" });
  });
});

it("has the writer's line breaks in a list, and no others", () => {
  // The breaks inside the second item stay, while those that only part items and blocks leave
  // nothing: "one" runs into "two", and "far" into "apart".
  const { box } = draw("- one\n- two\n  goes **on**\n  *here*\n  - nested\n\n> 1. far\n>\n>    apart");
  expect(box.textContent).toBe("onetwo\ngoes on\nherenestedfarapart");
});

describe("blocks and artifacts", () => {
  it("hands over an artifact as the agent wrote it, with the blocks in it and its own id", () => {
    // Holds a block and blank lines of its own, to show that the artifact is handed over as source
    // and not drawn or split first.
    const source = '# Offsets\n\n[block:table columns="A|B"][row cells="1|2"][/block]\n\nEnd';
    const opened: Artifact[] = [];
    // The title has a ">" within its quotes, which must not end the opening tag.
    draw(
      `Here:\n<antArtifact identifier="report.v2" title="Latency > 200 ms" type="text/markdown">\n${source}\n</antArtifact>\nDone.`,
      {
        onOpenArtifact: (artifact) => opened.push(artifact),
      },
    );
    fireEvent.click(screen.getByRole("button", { name: /Latency > 200 ms/ }));
    // The identifier becomes the id, and "text/markdown" is shortened to "markdown".
    expect(opened).toEqual([
      { id: "report.v2", title: "Latency > 200 ms", type: "markdown", language: undefined, content: source },
    ]);
    expect(screen.getByText("Done.")).toBeTruthy();
  });

  // Marks stay plain text within code, when a block has no end or a capital in its name, and when
  // an artifact has no attributes.
  it.each([
    ['```\n[block:alert title="T"][/block]\n```\n\nafter', '[block:alert title="T"][/block]'],
    ["Use [block:cards] here.", "Use [block:cards] here."],
    ["[block:Cards]x[/block]", "[block:Cards]x[/block]"],
    ["<antArtifact>x</antArtifact>", "<antArtifact>x</antArtifact>"],
  ])("leaves %j as it is written", (content, shown) => {
    expect(draw(content).box.textContent).toContain(shown);
  });
});

// An open block or artifact is cut off from its start, while a finished block before it stays, and
// within a code fence nothing is cut. A table waits until the line under its header is complete:
// "|--" is too little, "|--|--|" is enough, and from then on even a half-written row is shown.
it.each([
  ["a [block:alert][/block] b [block:form][input", "a [block:alert][/block] b "],
  ["a <antArtifact title='x'>text", "a "],
  ["```\n[block:alert]\n``` b", "```\n[block:alert]\n``` b"],
  ["Readings:\n\n| a | b", "Readings:\n"],
  ["Readings:\n| a | b |\n|--", "Readings:"],
  ["| a | b |\n|--|--|", "| a | b |\n|--|--|"],
  ["| a | b |\n|--|--|\n| c", "| a | b |\n|--|--|\n| c"],
])("holds back what has not ended in %j", (text, shown) => expect(withoutOpenElement(text)).toBe(shown));

it("keeps what is finished while a reply comes in", async () => {
  const part = "The table is read before the sensor is warm, so a station shows **2.1** in place of −0.8. ".repeat(6);
  const form = '[block:form][input label="Name"][/block]';
  const { box, grow } = draw(`${part}\n\n${form}\n\n${part}\n\nSo`);
  // The elements before the text grows; all but the last have to come through as they are.
  const before = [...box.children];
  // The typed value isn't in the message, so it would be lost if the form were built anew.
  fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Ines" } });
  let changes = 0;
  const observer = new MutationObserver((records) => {
    // Counts changes within the finished elements only; the last one is left out because the new
    // words arrive there.
    changes += records.filter(({ target }) => before.slice(0, -1).some((element) => element.contains(target))).length;
  });
  observer.observe(box, { subtree: true, childList: true, characterData: true, attributes: true });
  // Differs from the first text only at its very end.
  grow(`${part}\n\n${form}\n\n${part}\n\nSo the new`);
  await waitFor(() => expect(box.textContent).toContain("So the new"));
  expect([...box.children].slice(0, before.length - 1)).toEqual(before.slice(0, -1));
  expect(screen.getByLabelText("Name")).toHaveProperty("value", "Ines");
  expect(changes).toBe(0);
  observer.disconnect();
});

it("has all of the code that begins in the drawn part of a long text, or no buttons for it", () => {
  // Sixty of these lines make 1,059 characters, far more than the 300 that are to be drawn.
  const codeOf = (lines: number) =>
    Array.from({ length: lines }, (_, line) => `const row${line} = ${line};`).join("\n");
  const drawn = (code: string) =>
    draw(`Look:\n\n\`\`\`js\n${code}\n\`\`\`\n\nAnd then ${"more ".repeat(2000)}`, { most: 300 }).box;
  const box = drawn(codeOf(60));
  // Code that begins within the limit is drawn to its end, although it runs past it.
  expect(box.querySelector("pre")?.textContent).toContain(codeOf(60));
  // The text after the code is left for later.
  expect(box.textContent).not.toContain("And then");
  // With 3,000 lines the code isn't drawn whole, and buttons that would act on a mere part of it
  // must not appear.
  expect(within(drawn(codeOf(3000)) as HTMLElement).queryByRole("button")).toBeNull();
});
