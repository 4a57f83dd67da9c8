/*
 * Takes greeting and prompts from the agent's own settings first, and for the orchestrator alone
 * falls back on built-in ones. A clicked prompt goes straight to the thread from `useChatThread`,
 * so nothing is kept here between renders.
 */
import {
  type AgentConfig,
  BUILT_IN_ORCHESTRATOR,
  Button,
  beginningOf,
  ORCHESTRATOR_SLUG,
  TextParts,
  writeOn,
} from "@core";
import { useChatThread } from "../chat-thread";
import type { ChatMode } from "../models";
import { AgentFace } from "../ossen/ossen-mark";

/** An empty thread: who this is, and words to begin with. */
export function WelcomeHero({ agent, mode }: { agent: AgentConfig; mode: ChatMode }) {
  const thread = useChatThread();
  const isOssen = agent.slug === ORCHESTRATOR_SLUG;
  // `||` rather than `??`, so that an empty message falls back like a missing one. Without either,
  // the subtitle is left out.
  const subtitle = agent.welcomeMessage || (isOssen ? BUILT_IN_ORCHESTRATOR.welcomeMessage : undefined);
  // An empty list falls back too. For other agents `isOssen && …` gives false, which the last `||`
  // turns into an empty list.
  const prompts = agent.suggestedPrompts?.length
    ? agent.suggestedPrompts
    : (isOssen && BUILT_IN_ORCHESTRATOR.suggestedPrompts) || [];
  return (
    <section className="msg welcome" aria-label="Welcome">
      <AgentFace agent={agent} />
      <div className="msg-body">
        <h2 className="msg-head">
          {isOssen ? <span className="author">Welcome, Ossen</span> : <span className="author bot">{agent.name}</span>}
        </h2>
        {subtitle && (
          <div className="text">
            <TextParts text={subtitle} />
          </div>
        )}
        {/* Only the classic look says it here; the message box says it in both. */}
        {mode !== "chat" && (
          <span className="state tone-accent welcome-mode">
            {mode === "autonomous" ? "Autonomous Mode" : "Plan & Execute Mode"}
          </span>
        )}
        {prompts.length > 0 && (
          <div className="welcome-prompts">
            {prompts.map((prompt) => (
              <Button
                key={prompt}
                small
                onClick={(event) => {
                  writeOn(event.currentTarget);
                  // Sends the whole prompt, whatever the label shows of it. While an answer is
                  // under way `send` only gives false, and the click has no effect.
                  thread.send(prompt);
                }}
              >
                <span className="cut">{beginningOf(prompt)}</span>
              </Button>
            ))}
          </div>
        )}
      </div>
    </section>
  );
}
