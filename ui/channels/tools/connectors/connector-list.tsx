/*
 * Lists a channel's connectors and lets one create, switch, test and delete them. The list comes
 * from useLoaded under the slug; switching and deleting patch it in place, while creating reads it
 * anew. Which row is open, which was tested and what was just created is kept here, and the rows
 * only report back. Errors of creating show in the form, those of other changes in a banner.
 */
import { Banner, Bones, Button, EmptyState, invalidate, ListStates, ShownOnce, useLoaded, useWrites } from "@core";
import { Plug, Plus } from "lucide-react";
import { useState } from "react";
import { BOARD_ALERTS } from "./board-alerts";
import type { Connector, CreatedConnector } from "./connector";
import { dropConnectorDraft } from "./connector-draft";
import { ConnectorForm } from "./connector-form";
import { ConnectorRow } from "./connector-row";
import { CONNECTORS, createConnector, deleteConnector, type NewConnector, switchConnector } from "./connectors-client";

/**
 * The key of the creating write; running must be asked with the same one for the form to show as
 * busy.
 */
const CREATE = "create";

/** The channel's webhooks and interfaces, and the form for more. */
export function ConnectorList({ slug }: { slug: string }) {
  const loaded = useLoaded(slug, CONNECTORS);
  // Separate from the changes below, so that a failed switch does not show up as an error of the
  // form.
  const creating = useWrites();
  // Keyed by connector id, so only the row concerned is busy.
  const changes = useWrites();
  const [isAdding, setAdding] = useState(false);
  // A single id, so opening one row closes the other.
  const [openId, setOpenId] = useState<string | null>(null);
  const [testedId, setTestedId] = useState<string | null>(null);
  /** Nobody can see its secret or its token again; they leave the memory with the tab. */
  const [created, setCreated] = useState<CreatedConnector | null>(null);

  // Also empty while loading, which is why the heading looks at loaded.value and doesn't claim "0
  // connectors" too early.
  const connectors = loaded.value ?? [];
  // Serves cancelling and success alike. The draft outlives the form unless it is dropped, and an
  // error left standing would greet whoever opens the form next.
  const close = () => {
    setAdding(false);
    dropConnectorDraft(slug);
    creating.clearError();
  };
  const create = (connector: NewConnector) =>
    void creating.write(
      CREATE,
      () => createConnector(slug, connector),
      (answer) => {
        // Done only with the answer in hand, so a refused creation leaves the form open with its
        // draft.
        close();
        // Set after closing, as the secret and the address are shown outside the form.
        setCreated(answer);
        void loaded.reload();
      },
    );
  // Patches just the one entry, with the value that was sent: the others keep their objects, and
  // no reload is needed.
  const turn = ({ id }: Connector, enabled: boolean) =>
    void changes.write(
      id,
      () => switchConnector(slug, id, enabled),
      () => loaded.change((before) => before.map((one) => (one.id === id ? { ...one, enabled } : one))),
    );
  const remove = ({ id }: Connector) =>
    void changes.write(
      id,
      () => deleteConnector(slug, id),
      () => {
        // The row goes without a reload.
        loaded.change((before) => before.filter((one) => one.id !== id));
        // The board alerts are loaded under a key of their own, which the patch above does not
        // reach.
        invalidate(BOARD_ALERTS);
      },
    );

  return (
    <section aria-label="Connectors">
      <div className="rule">
        <h2>{loaded.value ? `${connectors.length} connectors` : "Connectors"}</h2>
        <Button small icon={Plus} disabled={isAdding} onClick={() => setAdding(true)}>
          New Connector
        </Button>
      </div>
      {created?.secret && (
        <ShownOnce
          title="Signing secret — copy now, shown only once"
          text={created.secret}
          onDismiss={() => setCreated(null)}
        >
          Verify the <code>X-Webhook-Signature</code> header (HMAC-SHA256 of the raw body) on your receiver.
        </ShownOnce>
      )}
      {created?.address && (
        <ShownOnce
          title="Webhook address — copy now, its token is shown only once"
          text={created.address}
          onDismiss={() => setCreated(null)}
        />
      )}
      {isAdding && (
        <ConnectorForm
          slug={slug}
          error={creating.error}
          busy={creating.running(CREATE)}
          onCreate={create}
          onCancel={() => {
            close();
            setCreated(null);
          }}
        />
      )}
      {changes.error && (
        <Banner tone="danger" onDismiss={changes.clearError}>
          {changes.error}
        </Banner>
      )}
      <ListStates
        loaded={loaded}
        isEmpty={connectors.length === 0}
        bones={<Bones count={3} />}
        empty={
          !isAdding && (
            <EmptyState icon={Plug} title="No connectors">
              Add connectors to bridge this channel with external systems.
            </EmptyState>
          )
        }
      >
        {connectors.map((connector) => (
          <ConnectorRow
            key={connector.id}
            slug={slug}
            connector={connector}
            isOpen={openId === connector.id}
            onToggle={() => setOpenId((open) => (open === connector.id ? null : connector.id))}
            isTested={testedId === connector.id}
            onTest={() => setTestedId(connector.id)}
            onDelivered={() => void loaded.reload({ quiet: true })}
            busy={changes.running(connector.id)}
            onSwitch={(enabled) => turn(connector, enabled)}
            onDelete={() => remove(connector)}
          />
        ))}
      </ListStates>
    </section>
  );
}
