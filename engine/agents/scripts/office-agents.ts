/*
 * Holds fixed conversations for several agents, as lists of scripts under each agent's name. A
 * script pairs a pattern with a run that may call tools or ask the person something, and that
 * writes its reply through say. The script for orders is one object shared by two agents, so a
 * change to it shows in both, and one agent takes its whole list from another module. Nothing is
 * remembered here between turns: a reply rests on the input, the tool results and the answers of
 * its own run.
 */
import { reportOn } from "../report";
import { ossen } from "./ossen";
import { type Script, say } from "./script";

/**
 * Looks up prices, asks for a supplier and only then orders. The step counter moves on before each
 * part, so the person sees which of the three is under way while a tool works or a question waits.
 */
const order: Script = {
  when: /order|buy|price|cost|probe|shield|sensor/i,
  async run(stage) {
    stage.step(1, 3);
    await stage.callTool("find_prices", { item: "temperature probe", quantity: 40 });
    stage.step(2, 3);
    const answer = await stage.ask({
      title: "Where shall I order the 40 probes?",
      type: "choice",
      options: [
        {
          value: "Feldmann & Lohse",
          label: "Feldmann & Lohse, €748.00",
          description: "€18.70 each, here on Wednesday",
        },
        {
          value: "Brennecke Feinblech",
          label: "Brennecke Feinblech, €856.00",
          description: "€21.40 each, here tomorrow",
        },
      ],
      skippable: true,
    });
    // The question can be skipped, so an answer without a value is a normal case. Returning here
    // means that the purchase tool is not called and the third step is not shown.
    if (answer.kind !== "value") return say(stage, "Then I order nothing yet.");
    stage.step(3, 3);
    // The total follows from the start of the chosen value: "Feld" gives 40 × 18.70 = 748.00, and
    // anything else gives 40 × 21.40 = 856.00. Whoever changes an option, its price or the
    // quantity has to change this choice too.
    const outcome = await stage.callTool("create_purchase_order", {
      quantity: 40,
      item: "temperature probes",
      supplier: answer.value,
      total: answer.value.startsWith("Feld") ? "€748.00" : "€856.00",
    });
    // The whole outcome goes to reportOn, refusal and error included, so the reply does not take
    // for granted that the order went through.
    await say(stage, reportOn("create_purchase_order", outcome));
  },
};

/**
 * In the pattern the question mark belongs to the r alone, so both "browse" and "browser" fit.
 */
const shop: Script = {
  when: /\b(shop|basket|browser?)\b/i,
  async run(stage) {
    await stage.callTool("browser_open", { url: "https://feldmann-lohse.example/tf-40" });
    await say(stage, "Forty cost **€ 748.00** at € 18.70 each. ");
    // Of the result only the error flag is used: it decides whether the reply speaks of a full
    // basket or of a browser that was closed too early.
    const { isError } = await stage.callTool("browser_click", { on: "Add to basket" });
    await say(
      stage,
      isError
        ? "The browser was closed before they were in the basket."
        : "They are in the basket; I have not ordered yet.",
    );
  },
};

/** The agents that deal with orders, letters and who does what. */
export const officeAgents: Record<string, Script[]> = {
  porter: [shop, order],
  stockroom: [
    {
      when: /runs? out|left|shelf|stock/i,
      async run(stage) {
        await stage.callTool("read_stock", { until: "end of the month" });
        await say(stage, "Temperature probes: 6 are left, and 11 are planned. Shall I order 40?");
      },
    },
    order,
  ],
  ledger: [
    {
      when: /invoice|paid|open/i,
      run: (stage) =>
        say(stage, "Three invoices are open, €4,210 in all. The oldest is Feldmann & Lohse, 2231, due on Friday."),
    },
  ],
  scribe: [
    {
      when: /letter|write|draft/i,
      async run(stage) {
        // Both questions go out in one ask. Their keys, language and greeting, are the names under
        // which the answers are read below.
        const answer = await stage.ask({
          title: "Two things before I write",
          type: "text_input",
          skippable: true,
          questions: [
            {
              key: "language",
              title: "In which language?",
              type: "choice",
              options: [
                { value: "German", label: "German" },
                { value: "English", label: "English" },
                { value: "Dutch", label: "Dutch" },
              ],
            },
            { key: "greeting", title: "How do we greet the growers?", type: "text_input", placeholder: "Guten Tag" },
          ],
        });
        // A skipped question gives no answers, so an empty object stands in and each missing key
        // takes its own default in the draft: German, and "Guten Tag".
        const answers = answer.kind === "answers" ? answer.answers : {};
        await say(
          stage,
          `Here is a draft (${answers.language ?? "German"}):

> ${answers.greeting ?? "Guten Tag"},
>
> your station has read up to 3 °C too warm since its last update. Frost is likely tonight, so please check the thermometer in the row from three o’clock on.`,
        );
      },
    },
  ],
  "app-dev-tamberlyn-loomcart-assistant": [
    {
      when: /sold|sell|best|order|shop/i,
      run: (stage) =>
        say(stage, "**The mug “−1.9 °C and still here”**, 23 times. Most went to Bernau, where it happened."),
    },
  ],
  "app-dev-tamberlyn-n8n-builder": [
    {
      when: /workflow|build|warn|frost/i,
      run: (stage) =>
        say(
          stage,
          `I have built **Frost watch**: each night at three it reads the stations and writes to #frost-alerts below zero. [Open the workflow](http://localhost:5678/workflow/frost-watch)`,
        ),
    },
  ],
  "app-dev-tamberlyn-skarvel-claw": [
    { when: /agent|work|rest/i, run: (stage) => say(stage, "All agents of this gateway are at rest.") },
  ],
  "app-dev-tamberlyn-domains-concierge": [
    {
      when: /\S/,
      run: (stage, { input }) => {
        // Only runs of at least four letters from a to z count, after lower-casing. "Find a name
        // for my frost station" leaves find, name, frost and station; a text with no such run
        // gives null, hence the empty list.
        const words = input.toLowerCase().match(/[a-z]{4,}/g) ?? [];
        // The words of the request itself are dropped, so the example above keeps frost and
        // station and offers froststation, frost-station and myfrost. With one word left only the
        // second default steps in, with none both do.
        const [one = "frost", other = "night"] = words.filter(
          (word) => !/^(find|name|names|site|about|with)$/.test(word),
        );
        return say(
          stage,
          `These are short and easy to say:\n\n- ${one}${other}.example\n- ${one}-${other}.example\n- my${one}.example`,
        );
      },
    },
  ],
  "app-knowledge-librarian": [
    {
      when: /\S/,
      async run(stage, { input }) {
        const { result } = await stage.callTool("mcp_knowledge_search", { query: input });
        // The search counts as successful when its result, read as text, holds a quoted title key.
        // Null or undefined become plain words without it and so count as nothing found.
        const isFound = String(result).includes('"title"');
        await say(stage, isFound ? "This is what we have written down." : "Nobody has written anything down about it.");
      },
    },
  ],
  crewline: [
    {
      when: /task|todo|who should|plan/i,
      run: (stage) =>
        say(stage, "That fits **solder**: it has the firmware and two free days. Shall I open a task for it?"),
    },
  ],
  "ossen-orchestrator": ossen,
};
