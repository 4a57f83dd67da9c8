/*
 * Holds the state of the invitation wizard and carries out its two requests, creating an agent and
 * testing it. A successful creation stores the result, tells the caller through `onCreated` and
 * goes straight on to a test. That test can then be repeated by itself, without creating a second
 * agent. Both actions go through one `run`, and after each answer the state is touched only if the
 * wizard is still shown.
 */
import { invalidate, useIsShown, useOneAtATime } from "@core";
import { useState } from "react";
import { createExternalAgentError, type ExternalAgentError } from "./agent-failures";
import { buildGrokCreateBody, buildWebhookCreateBody } from "./agent-rules";
import { askExternalAgents, EXTERNAL_AGENTS, externalAgentsPath } from "./agents-client";
import {
  type ExternalAgentCreated,
  parseGrokAgentCreated,
  parseReadinessCheck,
  parseWebhookAgentCreated,
  type ReadinessCheck,
} from "./external-agent";
import { type CheckedField, EMPTY_INVITATION, type Invitation } from "./wizard-steps";

/**
 * For an answer that reports success but cannot be parsed: the agent may exist already, so the
 * text sends the user to the members first.
 */
const UNREADABLE: ExternalAgentError = {
  kind: "error",
  message: "The server answered with an unexpected response. Check the channel members before retrying.",
};
const NOT_TESTED: ExternalAgentError = { kind: "error", message: "The test request did not complete. Try again." };

/** An agent on its way into a channel: what was typed, and what came of it. All of it goes with the wizard. */
export function useInvitation(channelSlug: string, onCreated: () => void) {
  const [invitation, setInvitation] = useState(EMPTY_INVITATION);
  const [left, setLeft] = useState<ReadonlySet<CheckedField>>(new Set());
  const [consent, setConsent] = useState(false);
  const [createError, setCreateError] = useState<ExternalAgentError | null>(null);
  const [created, setCreated] = useState<ExternalAgentCreated | null>(null);
  const [check, setCheck] = useState<ReadinessCheck | null>(null);
  const [testError, setTestError] = useState<ExternalAgentError | null>(null);

  const isShown = useIsShown();
  const { running, run } = useOneAtATime<"create" | "test">();

  const runTest = async (agentId: string) => {
    setTestError(null);
    const { ok, status, body } = await askExternalAgents("POST", externalAgentsPath(channelSlug, agentId, "test"));
    // Its badges stand behind the wizard.
    invalidate(EXTERNAL_AGENTS, channelSlug);
    // Comes after `invalidate`, since the list outside has to be refreshed even when the wizard
    // was closed during the test.
    if (!isShown.current) return;
    setCheck(ok ? parseReadinessCheck(body) : null);
    // A status of 0 means that no HTTP answer came, so there is no body to explain the failure.
    if (!ok) setTestError(status ? createExternalAgentError(status, body) : NOT_TESTED);
  };

  const runCreate = async () => {
    setCreateError(null);
    const isGrok = invitation.transport === "grok_routine";
    const wanted = isGrok ? buildGrokCreateBody(invitation) : buildWebhookCreateBody(invitation);
    const { ok, status, body } = await askExternalAgents("POST", externalAgentsPath(channelSlug), wanted);
    if (!isShown.current) return;
    if (!ok) return setCreateError(createExternalAgentError(status, body));
    const made = isGrok ? parseGrokAgentCreated(body) : parseWebhookAgentCreated(body);
    if (!made) return setCreateError(UNREADABLE);
    // The key has been sent and is not needed for the test, so it is dropped from the state.
    if (isGrok) change({ routineKey: "" });
    setCreated(made);
    onCreated();
    // Called directly, not through `run`, because it is still part of the running "create". A
    // failed test sets only `testError`; `created` stays.
    await runTest(made.agent.id);
  };

  const change = (changed: Partial<Invitation>) => setInvitation((before) => ({ ...before, ...changed }));

  return {
    invitation,
    change,
    /** Fields that have lost the focus once. */
    left,
    // Builds a new set, because React would skip the render if the old one were changed in place
    // and handed back.
    leave: (field: CheckedField) => setLeft((before) => new Set(before).add(field)),
    /** Another kind may be there where this one is not. */
    choose(transport: Invitation["transport"]) {
      // Only the transport changes; what was typed for the other kind stays.
      change({ transport });
      setCreateError(null);
    },
    consent,
    setConsent,
    busy: running !== null,
    createError,
    created,
    check,
    testError,
    create: () => void run("create", runCreate),
    // Does nothing until an agent has been created.
    test: () => created && void run("test", () => runTest(created.agent.id)),
  };
}

export type InvitationState = ReturnType<typeof useInvitation>;
