/*
 * Loads a messenger's bots and hands the open one to `children`; the menu appears from the second
 * bot on. The section shows one thing at a time: placeholders, a failure with a retry, or the
 * content. A failure hides the content even if bots were loaded before.
 */
import { Bones, FailedState, Select, useLoaded } from "@core";
import { type ReactNode, useState } from "react";

interface Bot {
  id: string;
}

interface BotsSectionProps<B extends Bot> {
  /** The messenger's name. */
  title: string;
  testId: string;
  load: () => Promise<B[]>;
  /** Names the menu of several bots. */
  menuName: string;
  nameOf: (bot: B) => string;
  /** What stands here without any bot. */
  empty: (reload: () => void) => ReactNode;
  children: (bot: B) => ReactNode;
}

/** A messenger's bots, of which one is open. */
export function BotsSection<B extends Bot>(props: BotsSectionProps<B>) {
  const { title, nameOf, children } = props;
  const loaded = useLoaded("bots", props.load);
  const [chosen, choose] = useState("");
  const bots = loaded.value ?? [];
  // An id that is not in the list, as at the start or when a bot has gone after a reload, falls
  // back to the first bot. An empty list gives undefined, and `empty` is shown.
  const bot = bots.find(({ id }) => id === chosen) ?? bots[0];
  const reload = () => void loaded.reload();
  return (
    <section aria-label={title} data-testid={props.testId}>
      <div className="rule">
        <h2>{title}</h2>
        {bots.length > 1 && (
          <Select
            fit
            aria-label={props.menuName}
            options={bots.map((one) => ({ value: one.id, label: nameOf(one) }))}
            value={bot?.id ?? ""}
            onChange={choose}
          />
        )}
      </div>
      {!loaded.value && !loaded.error && <Bones count={2} />}
      {loaded.error && (
        <FailedState onRetry={reload} retrying={loaded.loading}>
          {loaded.error}
        </FailedState>
      )}
      {!loaded.error && loaded.value && (bot ? children(bot) : props.empty(reload))}
    </section>
  );
}
