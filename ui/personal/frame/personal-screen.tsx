import { ScreenHead, SkinnedHost } from "@core";
import type { ReactNode, Ref } from "react";
import { useNavigate } from "react-router";
import "../personal.css";

export interface PersonalScreenProps {
  /** The class of the host. */
  name: string;
  title: string;
  /** What stands at the end of the head. */
  tools?: ReactNode;
  ref?: Ref<HTMLElement>;
  children: ReactNode;
}

/** A page of the user's own: beside the chat, with the way back to it. */
export function PersonalScreen({ name, title, tools, ref, children }: PersonalScreenProps) {
  const navigate = useNavigate();
  return (
    <SkinnedHost name={name}>
      <main ref={ref} className="screen personal">
        <ScreenHead title={title} onBack={() => void navigate("/chat")}>
          {tools}
        </ScreenHead>
        {children}
      </main>
    </SkinnedHost>
  );
}
