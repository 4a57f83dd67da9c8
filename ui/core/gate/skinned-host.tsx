import type { ReactNode } from "react";
import { LoginGate } from "./login-gate";
import { Skin } from "./skin";

/** What every screen outside the shell and the console stands in, `name` being its class: "files-host". */
export function SkinnedHost({ name, children }: { name: string; children: ReactNode }) {
  return (
    <LoginGate>
      <Skin className={name}>{children}</Skin>
    </LoginGate>
  );
}
