/*
 * Fills the places beside the conversation: lists, a canvas, memory entries and tasks in channels,
 * the tools and connectors of agents, and one pending proposal for a new agent. fillTools calls
 * the helpers in turn, and they look up their channels and agents by slug, passing over what is
 * not there. So channels, people and agents have to exist first. Times are reckoned from the
 * moment that the caller hands in.
 */
import type { AgentConnector, AgentTool } from "../console/agent-routes";
import { agentConnectors, agentTools } from "../console/agent-routes";
import { proposalRecords } from "../console/proposals";
import { newId } from "../core/ids";
import type { Engine } from "../engine";
import { canvasRecords } from "../tools/canvas-routes";
import type { List } from "../tools/list";
import { memoryRecords } from "../tools/memory-routes";
import { type ChannelTask, channelTasks } from "../tools/task-routes";
import { dateIn, idOf, momentOf } from "./moments";

/** What stands beside the talk in the channels: lists, canvases, memory, small tasks; and what agents can do. */
export function fillTools(engine: Engine, now: number): void {
  fillLists(engine, now);
  fillFrostAlerts(engine, now);
  fillAgentTools(engine);
  // The proposal is written even when the proposing agent is missing; its id is then null. It
  // expires twelve days after the given moment, so it is still open when the sample is new.
  proposalRecords(engine.store).put("", {
    id: newId("prop"),
    proposed_by_agent_id: engine.agents.find("ossen-orchestrator")?.id ?? null,
    status: "pending",
    name: "Invoice clerk",
    slug: "invoice-clerk",
    description: "Matches incoming invoices with purchase orders and asks when the sum differs.",
    system_prompt:
      "You are {{agent_name}}. Compare each incoming invoice with its purchase order. When the sums differ, ask Leila before anything is paid.",
    memory_scope: "isolated",
    computer_mode: "team",
    requested_config: { model: "vantel-llm/cheap-bulk", template_tools: [{ name: "find_orders" }] },
    reason: "Three invoices waited for a week because nobody knew whose they were.",
    depth: 1,
    minted_agent_id: null,
    created_at: momentOf("1d 11:30", now),
    expires_at: new Date(now + 12 * 86_400_000).toISOString(),
  });
}

function fillLists({ channels, lists, people }: Engine, now: number): void {
  // Creates a list in a channel and fills it row by row. Without the channel, nothing is made.
  const make = (slug: string, name: string, template: List["template"], rows: (string | number | null)[][]) => {
    const channel = channels.bySlug(slug);
    if (!channel) return;
    // The list has to be created before its rows, because the ids of its columns are known only
    // from the result.
    const list = lists.create(channel.id, name, template, null);
    for (const row of rows) {
      // Values are matched to columns by position alone. The second value of a row goes to the
      // second column of the template, so a row has to follow the column order of its template.
      const values = row.map((value, index) => [list.columns[index]?.id ?? "", value]);
      lists.addItem(list, Object.fromEntries(values), idOf("ines"));
    }
  };
  // Gives null for a person who is not in the engine, so that a cell stays empty instead of naming
  // an unknown id.
  const id = (key: string) => people.byId(idOf(key))?.id ?? null;
  make("frost-alerts", "Before the next clear night", "todo", [
    ["Call the three growers who want to be called", id("ines"), dateIn(0, now)],
    ["Put a second battery into station 22", id("wim"), dateIn(1, now)],
    ["Try the alarm on the phone of whoever is on call", id("tomasz"), dateIn(2, now)],
  ]);
  // The same make with another template: here the person stands in the fourth place, not in the
  // second as in the list above.
  make("firmware", "Faults since 4.2.0", "bug_tracker", [
    ["Offset is read before the sensor is warm", "Fixed", "High", id("tomasz")],
    ["Clock runs ahead after a power cut", "Fixed", "Medium", id("tomasz")],
    ["Station 22 does not come back after an update", "In work", "High", id("emeka")],
  ]);
  make("field-support", "Letters and notices", "content", [
    ["Why your station read too warm", "Letter", "Draft", dateIn(0, now)],
    ["How to read a station by hand", "Website", "Out", dateIn(-4, now)],
  ]);
}

function fillFrostAlerts({ agents, channels, store }: Engine, now: number): void {
  const channel = channels.bySlug("frost-alerts");
  const almanac = agents.find("almanac");
  // Canvas, memory and tasks all hang on this channel, and almanac is named as editor and
  // assignee, so without either of them none is written.
  if (!channel || !almanac) return;
  canvasRecords(store).put(channel.id, {
    id: newId("canvas"),
    title: "What to do on a frost night",
    content: `# What to do on a frost night

1. **22:00** Look at the forecast for the lowest rows
2. **1.0 °C, falling** Growers get their texts
3. **0.0 °C** Whoever is on call gets up
4. **−1.9 °C for half an hour** Buds after stage C are lost; tell the insurer in the morning

> Station 22 sits in the shade until ten. Compare it with 21, not with 23.`,
    updated_at: momentOf("5h", now),
    last_edited_by: almanac.id,
    last_edited_by_type: "agent",
  });
  // The category decides the rest of an entry. "context" is five hours old and expires three days
  // from now, while the others do not expire. "rules" gets importance 9 and a user as its last
  // editor; the others get 6 and an agent.
  const remember = (category: "knowledge" | "rules" | "decisions" | "context", key: string, content: string) => {
    const updated_at = momentOf(category === "context" ? "5h" : "3d 10:00", now);
    memoryRecords(store).put(channel.id, {
      ...{ id: newId("mem"), category, key, content, importance: category === "rules" ? 9 : 6, updated_at },
      expires_at: category === "context" ? new Date(now + 3 * 86_400_000).toISOString() : null,
      updated_by_type: category === "rules" ? "user" : "agent",
    });
  };
  remember("knowledge", "Station 22", "Sits in the shade until ten; compare it with 21, not with 23.");
  remember("rules", "Texts to growers", "A person reads every text before it goes out.");
  remember("decisions", "Thresholds", "One threshold for each slope, not for each village.");
  remember("context", "On call", "Tomasz until Friday at 18:00, then Leila.");

  // Adds an unassigned task of medium priority. What is given in more is spread last and replaces
  // these defaults.
  const task = (title: string, status: ChannelTask["status"], more: Partial<ChannelTask> = {}) =>
    channelTasks(store).put(channel.id, {
      id: newId("ctask"),
      channel_id: channel.id,
      ...{ title, status, description: null, priority: "medium", due_at: null, result: null },
      ...{ assigned_to: null, assigned_type: null, assigned_name: null, created_at: momentOf("1d 16:02", now) },
      ...more,
    });
  // The three assignee fields belong together: id, type and name have to describe the same one.
  const byAlmanac = { assigned_to: almanac.id, assigned_type: "agent", assigned_name: almanac.name } as const;
  task("Find out why nobody was woken on the north slope", "completed", {
    ...byAlmanac,
    result: "The stations read 2.1 °C, so no threshold was passed.",
  });
  task("Recalibrate eleven stations after the last update", "review", {
    ...byAlmanac,
    priority: "high",
    result: "All eleven read within 0.2 °C of their neighbours since 14:00.",
  });
  // The name is written out here and not looked up, so it has to be kept in step with the person
  // behind idOf("greta").
  task("Print the list of numbers for the van", "pending", {
    ...{ assigned_to: idOf("greta"), assigned_type: "user", assigned_name: "Greta Winkelmoser" },
  });
}

function fillAgentTools({ agents, store }: Engine): void {
  // Adds one tool to an agent, or none if the agent is missing. Everything but "read-only" needs
  // approval: compare_neighbours runs without it, while restart_station, being "destructive", asks
  // first.
  const tool = (
    slug: string,
    name: string,
    description: string,
    risk_class: AgentTool["risk_class"],
    handler_type: AgentTool["handler_type"] = "api_call",
  ) => {
    const agent = agents.find(slug);
    if (!agent) return;
    // Counted before the new tool is stored, so the count is its place in the order. If almanac
    // starts without tools, its four get 0 to 3 in the order of the calls below.
    const known = agentTools(store).list(agent.id).length;
    // The place is also passed as text, padded to four digits so that it sorts like a number:
    // "0010" comes after "0002", whereas "10" would come before "2".
    agentTools(store).put(
      agent.id,
      {
        ...{ id: newId("tool"), name, description, risk_class, handler_type, handler_config: null, enabled: true },
        input_schema: { type: "object", properties: {} },
        approval_required: risk_class !== "read-only",
        sort_order: known,
      },
      String(known).padStart(4, "0"),
    );
  };
  tool(
    "almanac",
    "compare_neighbours",
    "Readings of a station beside those of its nearest four",
    "read-only",
    "custom",
  );
  tool("almanac", "read_firmware_log", "Boots, updates and faults of one station", "read-only", "d1_query");
  tool("almanac", "correct_offset", "Write a new temperature offset to a station", "write");
  tool("almanac", "restart_station", "Restart a station. It sends nothing for about four minutes", "destructive");
  tool("dispatch", "query_growers", "Who has which station, and how they want to be told", "read-only", "d1_query");
  tool("dispatch", "send_sms", "Send a text message to growers", "external");
  tool("solder", "run_tests", "Run the tests of the firmware", "read-only", "custom");
  tool("solder", "deploy_firmware", "Install firmware on stations, three at a time", "destructive");
  tool("porter", "find_prices", "Prices of the shops that we buy from", "read-only");
  tool("porter", "create_purchase_order", "Order something", "write");

  // Adds a connector to an agent. The filter and the count are both derived from the tools given,
  // so they agree with them: weather-archive gets two names and a count of 2. The name also
  // becomes part of the server's address, so it has to be fit for a host name.
  const connect = (slug: string, name: string, tools: AgentConnector["tools"]) => {
    const agent = agents.find(slug);
    if (!agent) return;
    agentConnectors(store).put(agent.id, {
      ...{ id: newId("mcp"), agent_id: agent.id, name, server_url: `https://${name}.example/mcp` },
      ...{ transport: "streamable_http", auth_type: "bearer", enabled: true, tools_cache_ttl: 300, status: "active" },
      ...{ tool_filter: tools.map((offered) => offered.name), tool_count: tools.length, tools },
    });
  };
  connect("almanac", "weather-archive", [
    { name: "hourly_history", description: "Readings of any German station since 1951" },
    { name: "forecast_grid", description: "Two-kilometre grid, 48 hours ahead" },
  ]);
  connect("almanac", "grower-directory", [
    { name: "find_grower", description: "Name, station and telephone number" },
    { name: "update_card", description: "Changes a grower’s card" },
  ]);
}
