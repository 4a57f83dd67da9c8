import { Button, DialogLine, EmptyState, Field, FormDialog, IconButton, Select } from "@core";
import { Globe, KeyRound, Network, Plus, RotateCw, Tag, Trash2 } from "lucide-react";
import { useState } from "react";
import { askHestomar, PROXIES, type ProxyServer } from "./hestomar-rest";
import { RestPage } from "./rest-page";

const pathOf = ({ id }: ProxyServer, action = "") => `/api/v1/proxies/${encodeURIComponent(id)}${action}`;

export function ProxiesPage() {
  const [isNew, setNew] = useState(false);
  return (
    <RestPage
      query={PROXIES}
      label="Proxies"
      empty={<EmptyState title="No proxies yet">Profiles can reach the net through a proxy.</EmptyState>}
      tools={({ reload }) => (
        <>
          <Button small icon={Plus} onClick={() => setNew(true)}>
            Add proxy
          </Button>
          {isNew && <NewProxy onClose={() => setNew(false)} onDone={() => void reload()} />}
        </>
      )}
      columns={(act) => [
        {
          title: "Proxy",
          kind: "name",
          cell: ({ name, host, port }) => (
            <>
              <span className="cut strong">{name}</span>
              <span className="cut sub mono">{port === null ? host : `${host}:${port}`}</span>
            </>
          ),
        },
        { title: "Type", yields: true, cell: ({ type }) => type },
        { title: "Status", cell: ({ status }) => status || "—" },
        {
          title: "Actions",
          kind: "number",
          cell: (proxy) => (
            <>
              <IconButton
                icon={RotateCw}
                label={`Check ${proxy.name}`}
                onClick={() =>
                  act({
                    title: `Check ${proxy.name}?`,
                    message: "It is reached once.",
                    confirmLabel: "Check",
                    path: pathOf(proxy, "/check"),
                  })
                }
              />
              <IconButton
                icon={Trash2}
                label={`Delete ${proxy.name}`}
                onClick={() =>
                  act({
                    title: `Delete ${proxy.name}?`,
                    message: "Profiles that use it are left without one.",
                    confirmLabel: "Delete",
                    method: "DELETE",
                    path: pathOf(proxy),
                  })
                }
              />
            </>
          ),
        },
      ]}
    />
  );
}

const EMPTY = { name: "", type: "http", host: "", port: "", username: "", password: "" };

function NewProxy({ onClose, onDone }: { onClose: () => void; onDone: () => void }) {
  const [form, setForm] = useState(EMPTY);
  const field = (key: keyof typeof EMPTY, label: string) => ({
    "aria-label": label,
    placeholder: label,
    autoComplete: "off",
    value: form[key],
    onChange: (event: React.ChangeEvent<HTMLInputElement>) => setForm({ ...form, [key]: event.target.value }),
  });
  const port = Number(form.port);
  const { username, password, ...rest } = form;
  const login = { ...(username && { username }), ...(password && { password }) };
  return (
    <FormDialog
      icon={Network}
      title="Add proxy"
      submitLabel="Add"
      check={() => {
        if (!form.name.trim() || !form.host.trim()) return "A proxy needs a name and a host.";
        return Number.isInteger(port) && port > 0 && port < 65_536 ? null : "The port is a number up to 65535.";
      }}
      send={() => askHestomar({ method: "POST", path: "/api/v1/proxies", body: { ...rest, port, ...login } })}
      onDone={onDone}
      onClose={onClose}
    >
      <DialogLine icon={Tag}>
        <Field data-autofocus="" required {...field("name", "Name")} />
      </DialogLine>
      <DialogLine icon={Globe}>
        <Field mono required {...field("host", "Host")} />
        <Field mono required inputMode="numeric" {...field("port", "Port")} />
        <Select
          fit
          aria-label="Type"
          options={["http", "https", "socks5"].map((type) => ({ value: type, label: type }))}
          value={form.type}
          onChange={(type) => setForm({ ...form, type })}
        />
      </DialogLine>
      <DialogLine icon={KeyRound}>
        <Field {...field("username", "User name")} />
        <Field type="password" {...field("password", "Password")} />
      </DialogLine>
    </FormDialog>
  );
}
