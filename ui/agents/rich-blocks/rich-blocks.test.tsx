/*
 * Tests the parser alone and then the drawn blocks. The drawing tests go through draw, which
 * parses a text and renders its first block, so they cover parser and components together. The
 * form tests follow a value from typing through unmounting and sending to its removal from
 * localStorage. Limits are tested with inputs just beyond them, and speed with long malformed
 * texts.
 */
import { workedMs } from "@shared/worked-ms";
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { describe, expect, it, vi } from "vitest";
import { type BlockAction, parseRichBlocks, RichBlockView } from ".";

/**
 * Throws if nothing was parsed, so that a test for something absent cannot pass on an empty page.
 */
const draw = (text: string, onAction?: BlockAction, messageId?: string) => {
  const [block] = parseRichBlocks(text).blocks;
  if (!block) throw new Error("No block");
  return render(<RichBlockView {...{ block, onAction, messageId }} />).container;
};

describe("parseRichBlocks", () => {
  it("reads elements with either quotes and their plain params", () => {
    const { content, blocks } = parseRichBlocks(
      `a [block:cards cols="3"]\n[card title='A' params='{"a":1,"b":{"c":2},"s":"x"}'] text [video src="x"] [card params='{']\n[/block] b`,
    );
    // The line breaks come from the default placeholder; the blanks beside a and b were in the
    // text.
    expect(content).toBe("a \n[block:block-0]\n b");
    expect(blocks[0]).toMatchObject({ id: "block-0", type: "cards", attributes: { cols: "3" } });
    // The video is no known element, and the nested object b is no scalar, so both are gone. The
    // card with broken params stays, with params undefined.
    expect(blocks[0]?.elements).toEqual([
      { type: "card", attributes: { title: "A" }, params: { a: 1, s: "x" } },
      { type: "card", attributes: {}, params: undefined },
    ]);
  });

  // In each case the text must come back unchanged, not just without blocks.
  it.each([
    ["another letter case", "[block:Cards]x[/block]"],
    ["a dash in its type", "[block:my-type]x[/block]"],
    ["single quotes in its tag", "[block:cards cols='3']x[/block]"],
    ["no end", '[block:cards]\n[card title="A"]'],
    ["a fence around it", "```\n[block:cards]x[/block]\n```"],
  ])("leaves a block with %s", (_, text) => expect(parseRichBlocks(text)).toEqual({ content: text, blocks: [] }));

  // Of 21 blocks the last must still stand in the content as written, and of 60 buttons in a block
  // 50 remain.
  it("takes twenty blocks with fifty elements each", () => {
    const block = `[block:buttons]${'[button label="a"]'.repeat(60)}[/block]`;
    const { content, blocks } = parseRichBlocks(block.repeat(21));
    expect(blocks).toHaveLength(20);
    expect(blocks[0]?.elements).toHaveLength(50);
    expect(content.endsWith(block)).toBe(true);
  });

  // The texts stay below the parser's limit of 500,000 characters: 38,000 openings of 13
  // characters make 494,000. A longer text would be returned at once and the test would measure
  // nothing.
  it.each([
    ["openings", "[block:cards]".repeat(38_000)],
    ["blocks with an open fence", "[block:z]\n```z\n[/block]\n".repeat(20_000)],
    ["blanks", `[block:cards${" ".repeat(490_000)}`],
    ["attributes", `[block:cards${' a="b"'.repeat(80_000)}`],
    ["elements", `[block:cards]${'[card a="'.repeat(50_000)}[/block]`],
  ])("reads endless %s within a second", (_, text) => {
    const start = workedMs();
    parseRichBlocks(text);
    expect(workedMs() - start).toBeLessThan(1000);
  });
});

it("reports a card's own action and what is saved of it", () => {
  const onAction = vi.fn();
  draw(
    `[block:cards][card title="A" subtitle="s" badge="new" action="pick" params='{"plan":"a"}'][card title="B" action="pick" disabled="true"][/block]`,
    onAction,
  );
  fireEvent.click(screen.getByRole("button", { name: /A/ }));
  // A disabled card is not offered as a button, yet it can still be saved, which the next step
  // does.
  expect(screen.queryByRole("button", { name: /B/ })).toBeNull();
  // The first button belongs to card A, so it is skipped.
  const [, second] = screen.getAllByRole("button", { name: "Save for later" });
  if (second) fireEvent.click(second);
  // toEqual ignores undefined properties, so the saved card may also lack subtitle and badge
  // altogether.
  expect(onAction.mock.calls).toEqual([
    ["pick", { plan: "a" }],
    ["save", { d: "B", subtitle: undefined, badge: undefined }],
  ]);
});

describe("a form", () => {
  // The first option stands before any select and must vanish. The input has no name and is sent
  // under its label, and the select starts with its first option, "Now".
  const form =
    '[block:form id="f"][option value="lost"][input label="Name"][select name="when"][option label="Now"][option value="six" label="At six"][/block]';

  it("sends its values once", async () => {
    const onAction = vi.fn();
    draw(form, onAction);
    fireEvent.change(screen.getByLabelText("Name"), { target: { value: "Ines" } });
    const submit = screen.getByRole("button", { name: "Submit" });
    fireEvent.click(submit);
    // Submits the form directly, because a click on the button, disabled by now, would not reach
    // it.
    fireEvent.submit(submit.closest("form") ?? submit);
    await screen.findByRole("button", { name: "Submitted ✓" });
    expect(onAction.mock.calls).toEqual([["submit", { _blockId: "f", Name: "Ines", when: "Now" }]]);
  });

  it("keeps what was entered, message by message, until it is sent", async () => {
    const text = '[block:form][input label="Name" value="Ines"][input label="Street"][/block]';
    const onAction = vi.fn();
    // Leaves the form mounted after reading it, so the following steps can type into it.
    const entered = (messageId: string) => {
      draw(text, onAction, messageId);
      return ["Name", "Street"].map((label) => screen.getByLabelText<HTMLInputElement>(label).value);
    };
    expect(entered("m1")).toEqual(["Ines", ""]);
    // An emptied field must stay empty after the remount and not fall back to "Ines".
    fireEvent.change(screen.getByLabelText("Name"), { target: { value: "" } });
    cleanup();
    expect(entered("m1")).toEqual(["", ""]);
    fireEvent.change(screen.getByLabelText("Street"), { target: { value: "Kellerweg" } });
    cleanup();
    // The same text in another message has its own entries.
    expect(entered("m2")).toEqual(["Ines", ""]);
    cleanup();
    expect(entered("m1")).toEqual(["", "Kellerweg"]);
    fireEvent.click(screen.getByRole("button", { name: "Submit" }));
    await waitFor(() => expect(localStorage.getItem("qor:being-written")).not.toContain("Kellerweg"));
    // The kept texts are gone by now; the field shows the copy that was sent.
    expect(screen.getByLabelText("Street")).toHaveProperty("value", "Kellerweg");
    // The block has no id attribute, so the parser's own id is sent.
    expect(onAction).toHaveBeenCalledExactlyOnceWith("submit", { _blockId: "block-0", Name: "", Street: "Kellerweg" });
    cleanup();
    // After the success a fresh form starts from the values that the agent wrote.
    expect(entered("m1")).toEqual(["Ines", ""]);
  });

  // An answer of false and a rejected promise must both open the form again.
  it.each([
    ["says so", async () => false],
    ["fails", () => Promise.reject(new Error("offline"))],
  ])("can be sent again when the page %s", async (_, answer) => {
    draw(form, answer);
    fireEvent.click(screen.getByRole("button", { name: "Submit" }));
    // The name must match in full, so "Submitted ✓" is not found and the wait lasts until the form
    // is open again.
    await waitFor(() => expect(screen.getByRole("button", { name: "Submit" })).toHaveProperty("disabled", false));
  });

  it("is closed where nobody hears of it", () => {
    draw(form);
    for (const control of [screen.getByRole("button", { name: "Submit" }), screen.getByLabelText("Name")])
      expect(control).toHaveProperty("disabled", true);
  });

  // An option without a select makes no field, and then even the title is not drawn.
  it("without fields shows nothing", () => {
    expect(draw('[block:form title="T"][option value="a"][/block]').textContent).toBe("");
  });
});

// Two headers over rows of three cells give a third, empty header; 60 rows are cut to 50.
it("fills a table up to its longest row", () => {
  const rows = Array.from({ length: 60 }, (_, row) => `[row cells="${row}|b|c"]`).join("");
  const table = draw(`[block:table columns="A|B"]${rows}[/block]`);
  expect(table.querySelectorAll("th")).toHaveLength(3);
  expect(table.querySelectorAll("tbody tr")).toHaveLength(50);
});

// The missing status role shows that the alert was not drawn, and the written parts show that its
// source was.
it("shows a block as it was written when its words would take the browser many seconds", () => {
  const box = draw(`[block:alert message="${"س".repeat(6000)}"][/block]`);
  expect(box.querySelectorAll(".written-part").length).toBeGreaterThan(5);
  expect(screen.queryByRole("status")).toBeNull();
});
