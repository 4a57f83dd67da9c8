import { Icon, IconButton, SkinnedHost, takeLostFocus } from "@core";
import { ArrowLeft, type LucideIcon } from "lucide-react";
import type { ReactNode, Ref } from "react";
import { useNavigate } from "react-router";
import "../personal.css";

export interface PersonalScreenProps {
  /** The class of the host. */
  name: string;
  title: string;
  icon?: LucideIcon;
  /** What stands at the end of the head. */
  tools?: ReactNode;
  ref?: Ref<HTMLElement>;
  children: ReactNode;
}

/** A page of the user's own: beside the chat, with the way back to it. */
export function PersonalScreen({ name, title, icon, tools, ref, children }: PersonalScreenProps) {
  const navigate = useNavigate();
  return (
    <SkinnedHost name={name}>
      <main ref={ref} className="screen personal">
        <header className="screen-head">
          <IconButton
            icon={ArrowLeft}
            label="Back to chat"
            tooltipPlacement="bottom-start"
            onClick={() => void navigate("/chat")}
          />
          <h1 ref={takeLostFocus} className="head-title grow" tabIndex={-1}>
            {icon && <Icon icon={icon} />}
            <span className="cut">{title}</span>
          </h1>
          {tools}
        </header>
        {children}
      </main>
    </SkinnedHost>
  );
}
