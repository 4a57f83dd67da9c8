import { makeDigest } from "../channels/digests";
import { newId } from "../core/ids";
import { recordsOf } from "../core/records";
import type { Engine } from "../engine";

/** What waits for a person in the sample workspace: two decisions, two questions and a request to join. */
export function leaveOpen(engine: Engine, now: number): void {
  const place = (slug: string, agentSlug: string) => {
    const channel = engine.channels.bySlug(slug);
    const agent = engine.agents.find(agentSlug);
    if (!channel || !agent) throw new Error(`the sample has no ${agentSlug} in ${slug}`);
    return { channel, agent, parentId: null, startedBy: null };
  };
  const { approvals, questions } = engine.turns;

  const week = 7 * 24 * 60;
  approvals.request(
    { ...place("firmware", "solder"), traceId: "trc_sample_deploy", onBehalfOf: "Tomasz Wrona" },
    "deploy_firmware",
    { version: "4.2.2", stations: 11 },
    newId("call"),
    { createdAt: now - 6 * 60_000, minutes: week },
  );
  approvals.request(
    { ...place("frost-alerts", "dispatch"), traceId: newId("trc"), onBehalfOf: "Ines Haverkamp" },
    "send_sms",
    {
      recipients: 14,
      text: "Frost likely tonight. Your station may read up to 3 °C too warm, so please check the thermometer in the row.",
      sender: "Halmwetter",
    },
    newId("call"),
    { createdAt: now - 2 * 60_000, minutes: week },
  );
  questions.ask(place("field-support", "almanac"), {
    title: "Three growers asked to be called instead of texted. Shall I change that for good?",
    type: "choice",
    options: [
      { value: "good", label: "For good" },
      { value: "may", label: "Only until May" },
    ],
    skippable: true,
  });
  questions.ask(place("orders", "porter"), {
    title: "Where shall I order the 40 probes?",
    type: "choice",
    options: [
      { value: "Feldmann & Lohse", label: "Feldmann & Lohse, €748", description: "Here on Wednesday" },
      { value: "Brennecke Feinblech", label: "Brennecke Feinblech, €856", description: "Here tomorrow" },
    ],
    allow_custom: true,
  });

  const hiring = place("hiring-field-engineer", "ossen-orchestrator").channel;
  recordsOf(engine.store, "join_request").put(hiring.id, {
    id: newId("join"),
    ...{ userId: "usr_emeka", status: "pending", createdAt: new Date(now - 3_600_000).toISOString() },
  });
  makeDigest(engine, place("frost-alerts", "almanac").channel, 168);
}
