/*
 * Turns a short list of sample agents into full Agent records. sampleAgents lays three layers over
 * each other: the defaults of usualAgent, then values worked out from the entry, such as id,
 * system prompt and attestation, then the entry itself. The last layer wins, so an entry may
 * override anything before it. Only almanac and dispatch get an attestation, in the name of the
 * person whose id is passed in.
 */
import { type Agent, usualAgent } from "../people/agents";

/**
 * The picked fields are required, all others of Agent optional. `prompts` is taken out before the
 * entry is spread and reaches the record only as the JSON text in suggested_prompts, so no extra
 * field is left on the agent.
 */
type SampleAgent = Pick<Agent, "slug" | "name" | "description" | "model" | "tool_count" | "mcp_count"> &
  Partial<Agent> & { prompts: string[] };

/**
 * Slugs serve as keys elsewhere: channels, messages and board tasks name agents by them, and
 * "porter" has to give the same agt_porter that fillChannel builds for members. Each prompt needs
 * a script that matches it, or the test of this list fails; payroll-desk has none and is stored
 * with "[]". Being restricted, it is also left out when fillAccounts hands agents to people.
 */
const agents: SampleAgent[] = [
  {
    slug: "ossen-orchestrator",
    name: "Ossen",
    description: "Plans, delegates, follows up",
    model: "vantel-llm/default",
    tool_count: 31,
    mcp_count: 4,
    prompts: ["Write to the growers whose stations read too warm", "What waits for me today?"],
  },
  {
    slug: "almanac",
    name: "Almanac",
    description: "Station readings, offsets and frost nights",
    model: "vantel-llm/reasoning",
    thinking_enabled: true,
    tool_count: 14,
    mcp_count: 2,
    welcome_message: "Ask me about any station, by number, street or grower. I also know who repaired it last.",
    prompts: [
      "Which stations restarted since yesterday?",
      "Compare station 14 with its neighbours for the last three frost nights",
      "Who is on call this week?",
    ],
  },
  {
    slug: "dispatch",
    name: "Dispatch",
    description: "Texts and calls growers",
    model: "vantel-llm/default",
    tool_count: 6,
    mcp_count: 0,
    prompts: ["Tell the growers on the north slope that frost is likely tonight"],
  },
  {
    slug: "solder",
    name: "Solder",
    description: "Firmware: builds, tests and installs it",
    model: "vantel-llm/coding",
    tool_count: 9,
    mcp_count: 1,
    prompts: ["Run the tests of the offset patch", "Install 4.2.2 on the warm stations"],
  },
  {
    slug: "porter",
    name: "Porter",
    description: "Orders parts and compares prices",
    model: "vantel-llm/default",
    tool_count: 11,
    mcp_count: 0,
    prompts: ["What do 40 probes cost if they are to be here by Thursday?"],
  },
  {
    slug: "stockroom",
    name: "Stockroom",
    description: "Knows what lies on which shelf",
    model: "vantel-llm/cheap-bulk",
    tool_count: 5,
    mcp_count: 0,
    prompts: ["What runs out this month?"],
  },
  {
    slug: "ledger",
    name: "Ledger",
    description: "Invoices, orders, reminders",
    model: "vantel-llm/cheap-bulk",
    tool_count: 9,
    mcp_count: 0,
    prompts: ["Which invoices are open?"],
  },
  {
    slug: "scribe",
    name: "Scribe",
    description: "Letters to growers in three languages",
    model: "vantel-llm/default",
    tool_count: 4,
    mcp_count: 0,
    prompts: ["Draft the spring letter to growers"],
  },
  {
    slug: "crewline",
    name: "Crewline",
    description: "Finds out who should do a task, and follows it up",
    model: "vantel-llm/default",
    source: "app",
    tool_count: 8,
    mcp_count: 0,
    prompts: ["Who should look at station 22?"],
  },
  {
    slug: "payroll-desk",
    name: "Payroll desk",
    description: "Hours, holidays and payslips",
    model: "vantel-llm/default",
    restricted: true,
    tool_count: 3,
    mcp_count: 0,
    prompts: [],
  },
];

/** `attestedBy` is the id of the person who answers for the agents. */
export const sampleAgents = (attestedBy: string): Agent[] =>
  agents.map(({ prompts, ...agent }) => ({
    ...usualAgent,
    id: `agt_${agent.slug}`,
    suggested_prompts: JSON.stringify(prompts),
    system_prompt: `You are {{agent_name}} of a small weather service for wine growers. ${agent.description}.`,
    attestation:
      agent.slug === "almanac" || agent.slug === "dispatch"
        ? {
            state: "active",
            active: true,
            attestation_type: "owner",
            attested_by_user_id: attestedBy,
            signature: "b1946ac92492d2347c6235b4d2611184",
            expires_at: null,
          }
        : null,
    ...agent,
  }));
