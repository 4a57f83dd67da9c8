import {
  Banner,
  Button,
  bridge,
  Checkbox,
  canActAsAdmin,
  Field,
  FieldNote,
  Labelled,
  StateLabel,
  useLoaded,
  useWrites,
} from "@core";
import { CircleCheck, Unplug } from "lucide-react";
import { type FormEvent, useRef, useState } from "react";
import { useStore } from "zustand";
import { orRaise } from "../or-raise";
import { connectHestomar, disableHestomar, hestomarConnection, stopHestomar } from "./hestomar-connection";

const DEATHS_HEALED = 5;

/** How the connection stands, for the bar, and the way to end it. */
export function ConnectionState() {
  const connection = useStore(hestomarConnection);
  const { status } = connection;
  if (status === "off" || status === "failed" || status === "given-up") return null;
  const attempt = status === "down" && connection.attempt;
  return (
    <>
      {status === "connected" && (
        <StateLabel tone="ok" icon={CircleCheck}>
          Connected
        </StateLabel>
      )}
      {status === "connecting" && (
        <StateLabel tone="working" busy>
          Connecting…
        </StateLabel>
      )}
      {status === "down" && (
        <StateLabel tone="working" busy>
          Reconnecting{attempt ? `, ${attempt} of ${DEATHS_HEALED}` : ""}
        </StateLabel>
      )}
      <Button small onClick={() => void stopHestomar()}>
        Stop
      </Button>
    </>
  );
}

/** Publishes Hestomar to the agents, and keeps what that needs. */
export function ConnectionPage() {
  const connection = useStore(hestomarConnection);
  const kept = useLoaded(connection.status, async () => bridge()?.hestomarAutoConnectStatus?.(), { owner: "kept" });
  const { error, running, write } = useWrites();
  const { enabled = false, durable = false } = kept.value ?? {};
  const { status } = connection;
  const isUnderWay = status === "connecting";
  const again = (
    <Button small busy={isUnderWay} onClick={() => void connectHestomar()}>
      Connect
    </Button>
  );
  return (
    <>
      {status === "down" && (
        <Banner icon={Unplug} tone="danger" action={again}>
          The connection broke off. It is tried again in a moment.
        </Banner>
      )}
      {status === "given-up" && (
        <Banner icon={Unplug} tone="waits" action={enabled && again}>
          The connection broke off. Connect again yourself.
        </Banner>
      )}
      {connection.status === "failed" && (
        <Banner tone="danger" action={enabled && again}>
          {connection.error}
        </Banner>
      )}
      <div className="scroll grow">
        <div className="hestomar-page">
          <p>
            Agents run on the server and cannot reach this computer. Connecting publishes Hestomar to them through a
            tunnel; they get a token for the allowed tools only.
          </p>
          {!canActAsAdmin() && <p className="meta">A workspace administrator can connect it.</p>}
          {canActAsAdmin() && (
            <>
              {(connection.status === "connected" || enabled) && (
                <dl className="pairs">
                  {connection.status === "connected" && (
                    <>
                      <dt>Address</dt>
                      <dd className="mono">{connection.url}</dd>
                      <dt>Tunnel</dt>
                      <dd>
                        {connection.isDurable ? "durable" : "until it ends"}
                        {durable && !connection.isDurable && ", since the durable one did not connect"}
                      </dd>
                    </>
                  )}
                  <dt>Admin API key</dt>
                  <dd>{enabled ? "remembered on this device" : "not remembered"}</dd>
                </dl>
              )}
              {enabled && (
                <div className="acts">
                  {status === "off" && (
                    <Button kind="primary" onClick={() => void connectHestomar()}>
                      Connect
                    </Button>
                  )}
                  <Button
                    kind="danger"
                    busy={running("disable")}
                    onClick={() =>
                      void write(
                        "disable",
                        () => orRaise(disableHestomar()),
                        () => void kept.reload(),
                      )
                    }
                  >
                    Disable
                  </Button>
                </div>
              )}
              {error && <FieldNote error>{error}</FieldNote>}
              {!enabled && status !== "connected" && kept.value && <KeyForm isUnderWay={isUnderWay} />}
              <DurableTunnel isSet={durable} onChanged={() => void kept.reload()} />
            </>
          )}
        </div>
      </div>
    </>
  );
}

function KeyForm({ isUnderWay }: { isUnderWay: boolean }) {
  const [remember, setRemember] = useState(true);
  const connect = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const key = String(new FormData(event.currentTarget).get("key") ?? "");
    if (!isUnderWay) void connectHestomar({ adminApiKey: key, remember });
  };
  return (
    <form className="hestomar-form" onSubmit={connect}>
      <Labelled label="Admin API key">
        <Field name="key" type="password" autoComplete="off" required />
      </Labelled>
      <Checkbox checked={remember} onChange={setRemember}>
        Remember on this device
      </Checkbox>
      <div className="acts">
        <Button type="submit" kind="primary" busy={isUnderWay}>
          Connect
        </Button>
      </div>
    </form>
  );
}

function DurableTunnel({ isSet, onChanged }: { isSet: boolean; onChanged: () => void }) {
  const form = useRef<HTMLFormElement>(null);
  const { error, running, write } = useWrites();
  const configure = (name: string, options: { token: string; hostname: string } | { clear: true }) =>
    write(
      name,
      () => orRaise(bridge()?.hestomarTunnelConfigure?.(options)),
      () => {
        form.current?.reset();
        // Either ends the tunnel that there was.
        void stopHestomar();
        onChanged();
      },
    );
  const save = (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    const fields = new FormData(event.currentTarget);
    const textOf = (name: string) => String(fields.get(name) ?? "");
    void configure("save", { token: textOf("token"), hostname: textOf("hostname") });
  };
  return (
    <>
      <div className="rule">
        <h2>Durable tunnel</h2>
      </div>
      <form ref={form} className="hestomar-form" onSubmit={save}>
        <p className="meta">
          {isSet ? "Set on this device." : "Without it, the public address changes with every connection."}
        </p>
        <Labelled label="Connector token">
          <Field name="token" type="password" autoComplete="off" />
        </Labelled>
        <Labelled label="Hostname">
          <Field name="hostname" mono autoComplete="off" />
        </Labelled>
        {error && <FieldNote error>{error}</FieldNote>}
        <div className="acts">
          <Button type="submit" busy={running("save")}>
            Save
          </Button>
          {isSet && (
            <Button kind="quiet" busy={running("clear")} onClick={() => void configure("clear", { clear: true })}>
              Clear
            </Button>
          )}
        </div>
      </form>
    </>
  );
}
