import { ScreenHead, SkinnedHost, useKeptFocus } from "@core";
import type { ReactNode } from "react";
import { useNavigate } from "react-router";
import "../personal.css";

export interface PersonalScreenProps {
  /** The class of the host. */
  name: string;
  title: string;
  /** What stands at the end of the head. */
  tools?: ReactNode;
  children: ReactNode;
}

/** A page of the user's own: beside the chat, with the way back to it. */
export function PersonalScreen({ name, title, tools, children }: PersonalScreenProps) {
  const navigate = useNavigate();
  const screen = useKeptFocus<HTMLElement>();
  return (
    <SkinnedHost name={name}>
      <main ref={screen} className="screen personal">
        <ScreenHead title={title} onBack={() => void navigate("/chat")}>
          {tools}
        </ScreenHead>
        {children}
      </main>
    </SkinnedHost>
  );
}
