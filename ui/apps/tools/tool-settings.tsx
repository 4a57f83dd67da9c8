import { Button, bridge, Field, FieldNote, failureText, Labelled, SidePane, useLoaded } from "@core";
import { type FormEvent, useState } from "react";
import { setToolAddress, type ToolName, toolAddress } from "./tool-views";

export interface ToolSettingsProps {
  tool: ToolName;
  onClose: () => void;
  /** The tool has to be opened anew. */
  onSaved: (secret?: string) => void;
}

type Saving = { ok: boolean; error?: string } | undefined;

/** An empty field leaves what is stored as it is. */
async function saveSignIn(tool: ToolName, form: FormData): Promise<void> {
  const textOf = (name: string) => String(form.get(name) ?? "");
  const host = bridge();
  let saved: Saving = { ok: true };
  if (tool === "skarvel" && textOf("token")) saved = await host?.skarvelSetSeed?.(textOf("token"));
  if (tool === "loomcart" && (textOf("id") || textOf("password"))) {
    saved = await host?.loomcartSetLogin?.({ id: textOf("id"), password: textOf("password") });
  }
  if (!saved?.ok) throw new Error(saved?.error || "It could not be saved.");
  if (!setToolAddress(tool, textOf("address"))) throw new Error("The address could not be saved.");
}

/** Where a tool is, and how its user signs in to it. What is stored is never shown again. */
export function ToolSettings({ tool, onClose, onSaved }: ToolSettingsProps) {
  const [state, setState] = useState<{ busy: boolean; error?: string }>({ busy: false });
  const login = useLoaded(tool === "loomcart" ? tool : null, async () => bridge()?.loomcartLoginStatus?.());
  const save = async (event: FormEvent<HTMLFormElement>) => {
    event.preventDefault();
    if (state.busy) return;
    const form = new FormData(event.currentTarget);
    setState({ busy: true });
    try {
      await saveSignIn(tool, form);
      onSaved(String(form.get("secret") ?? "") || undefined);
      onClose();
    } catch (error) {
      setState({ busy: false, error: failureText(error) });
    }
  };
  return (
    <SidePane mode="split" label="Sign-in" onClose={onClose} head={<h2 className="grow">Sign-in</h2>}>
      <form className="tool-settings scroll" onSubmit={save}>
        <Labelled label="Address">
          <Field name="address" type="url" mono defaultValue={toolAddress(tool)} />
        </Labelled>
        {tool === "skarvel" && (
          <Labelled label="Gateway token">
            <Field name="token" type="password" autoComplete="off" />
          </Labelled>
        )}
        {tool === "loomcart" && (
          <>
            <Labelled label={`Sign-in secret · ${login.value?.hasSecret ? "Set" : "Empty"}`}>
              <Field name="secret" type="password" autoComplete="off" />
            </Labelled>
            <p className="meta">Stored login · {login.value?.hasLogin ? "ON" : "OFF"}</p>
            <Labelled label="Id">
              <Field name="id" autoComplete="off" />
            </Labelled>
            <Labelled label="Password">
              <Field name="password" type="password" autoComplete="off" />
            </Labelled>
          </>
        )}
        {state.error && <FieldNote error>{state.error}</FieldNote>}
        <div className="acts">
          <Button type="submit" busy={state.busy}>
            Save
          </Button>
        </div>
      </form>
    </SidePane>
  );
}
