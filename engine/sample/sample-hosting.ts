/*
 * Saves one sample agent with `turn_host` set to "local" and an active attestation by its owner.
 */
import type { Engine } from "../engine";
import { usualAgent } from "../people/agents";
import { idOf } from "./moments";

/** An agent that answers only while its owner hosts it. */
export function fillHosting({ agents }: Engine): void {
  // The usual agent supplies whatever is not named here, so it has to be spread first. The
  // attestation names its owner by the same `idOf` key that the other samples use.
  agents.save({
    ...usualAgent,
    id: "agt_workbench",
    slug: "workbench",
    name: "Workbench",
    description: "Lives on Jonas's own computer and answers from there",
    turn_host: "local",
    suggested_prompts: JSON.stringify(["Which probes lie on the bench?"]),
    system_prompt: "You are {{agent_name}} of a small weather service for wine growers. You know the workshop.",
    attestation: {
      state: "active",
      active: true,
      attestation_type: "owner",
      attested_by_user_id: idOf("jonas"),
      signature: "5d41402abc4b2a76b9719d911017c592",
      expires_at: null,
    },
  });
}
