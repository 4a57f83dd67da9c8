/*
 * Lists the outside accounts of the workspace, one row for each provider, with the user's own
 * connection matched to it by slug. Connecting ends outside this view: `connect` only has the host
 * start it, and the outcome arrives later as a connection event, which clears the waiting note and
 * loads the list anew. `waiting` and `failed` hold one provider each, so starting a second
 * connection moves the note to that row.
 */
import {
  askConfirm,
  Button,
  bridge,
  EmptyState,
  FieldNote,
  ListStates,
  onConnectionEvent,
  Row,
  useLoaded,
} from "@core";
import { Plug } from "lucide-react";
import { useEffect, useState } from "react";
import { CONNECTIONS, type Connection, disconnect } from "./connections";

/** The accounts that agents may use in the user's name. `wanted` names a provider that has just been asked for. */
export function ConnectionsView({ wanted }: { wanted: string | null }) {
  const loaded = useLoaded("own", CONNECTIONS);
  const [waiting, setWaiting] = useState<string | null>(null);
  const [failed, setFailed] = useState<string | null>(null);
  const { reload } = loaded;
  // What `onConnectionEvent` returns is the effect's cleanup, so an unmounted view no longer takes
  // events.
  useEffect(
    () =>
      onConnectionEvent(({ kind, provider }) => {
        if (kind === "connected" || kind === "error") {
          setWaiting(null);
          // An error that names no provider marks no row.
          setFailed(kind === "error" ? (provider ?? null) : null);
          void reload();
        }
        // Claims the event for this screen, whatever its kind; an event that nobody claims leads
        // to the library's address instead.
        return true;
      }),
    [reload],
  );
  const connect = async (provider: string) => {
    setFailed(null);
    setWaiting(provider);
    const started = await bridge()
      ?.connectionsStart?.(provider)
      .catch(() => null);
    // After a good start `waiting` stays set until an event ends it. Without a host, after a
    // rejection or with `ok: false`, the row shows the failure at once.
    if (started?.ok) return;
    setWaiting(null);
    setFailed(provider);
  };
  const remove = ({ id }: Connection, name: string) =>
    askConfirm({
      title: `Disconnect ${name}?`,
      message: "Agents can no longer use this account in your name.",
      confirmLabel: "Disconnect",
      act: async () => {
        await disconnect(id);
        await reload();
      },
    });
  const { providers = [], own = [] } = loaded.value ?? {};
  return (
    <ListStates
      loaded={loaded}
      isEmpty={providers.length === 0}
      empty={<EmptyState title="Nothing to connect">This workspace uses no outside accounts.</EmptyState>}
    >
      <ul aria-label="Connections">
        {providers.map(({ slug, name }) => {
          const connection = own.find(({ provider }) => provider === slug);
          // Open means that a sign-in is due: there is no connection yet, or its status is no
          // longer `active`.
          const isOpen = !connection || connection.needsSignIn;
          return (
            <li key={slug}>
              <Row
                icon={Plug}
                active={slug === wanted}
                label={
                  <>
                    <span className="strong">{name}</span>{" "}
                    <span className="meta">
                      {connection ? (isOpen ? "Sign in again" : connection.account) : "Not connected"}
                    </span>
                  </>
                }
                trailing={
                  <>
                    {failed === slug && <FieldNote error>Could not connect. Try again.</FieldNote>}
                    {waiting === slug && <span className="meta">Finish connecting in your browser.</span>}
                    {isOpen ? (
                      <Button small onClick={() => connect(slug)}>
                        {connection ? "Reconnect" : "Connect"}
                      </Button>
                    ) : (
                      <Button small kind="quiet" onClick={() => remove(connection, name)}>
                        Disconnect
                      </Button>
                    )}
                  </>
                }
              />
            </li>
          );
        })}
      </ul>
    </ListStates>
  );
}
