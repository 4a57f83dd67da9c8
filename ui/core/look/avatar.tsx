import { type ComponentProps, type CSSProperties, type ReactNode, useState } from "react";
import { LoadedImage } from "./loaded-image";
import { mergeClassNames } from "./merge-class-names";
import { avatarGradient, nameInitials } from "./person-look";
import { safeImageUrl } from "./safe-url";

interface FaceProps extends Omit<ComponentProps<"span">, "id"> {
  /** Decides on the colour; the name does where there is no id. */
  id?: string | null;
  name: string;
  image?: string | null;
  size?: "md" | "sm" | "tiny";
  /** Says who it is where the name does not stand beside it. */
  label?: string;
}

export interface AvatarProps extends FaceProps {
  /** Shows the dot of somebody who is online. */
  online?: boolean;
}

export type AgentState = "idle" | "working" | "waits" | "off";

export interface AgentRingProps extends FaceProps {
  state?: AgentState;
  /** How far the agent is, from 0 to 1. Where nobody knows, the ring turns. */
  done?: number;
}

/** A person: a filled disc with initials, or their picture. */
export function Avatar({ online, children, ...face }: AvatarProps) {
  return (
    <Face {...face}>
      {children}
      {online && <span className="presence" />}
    </Face>
  );
}

/** An agent: the same colours as a ring, which also says what the agent is doing. */
export function AgentRing({ state = "idle", done, className, style, ...face }: AgentRingProps) {
  const open = state === "working" && done === undefined;
  const progress: CSSProperties = done === undefined ? {} : { "--done": Math.min(1, Math.max(0, done)) };
  return (
    <Face
      className={mergeClassNames("agent", state !== "idle" && state, open && "open", className)}
      style={{ ...progress, ...style }}
      {...face}
    />
  );
}

function Face({ id, name, image, size = "md", label, className, style, children, ...rest }: FaceProps) {
  const [broken, setBroken] = useState<string | null>(null);
  const address = safeImageUrl(image);
  const spoken = label ? { role: "img", "aria-label": label } : { "aria-hidden": true };
  return (
    <span
      className={mergeClassNames("avatar", size !== "md" && size, className)}
      style={{ "--of": avatarGradient(id || name), ...style }}
      {...spoken}
      {...rest}
    >
      {address && address !== broken ? (
        <LoadedImage src={address} alt="" draggable={false} onError={() => setBroken(address)} />
      ) : (
        nameInitials(name)
      )}
      {children}
    </span>
  );
}

export interface AvatarStackProps extends ComponentProps<"span"> {
  people: readonly { id?: string | null; name: string; image?: string | null }[];
  max?: number;
  /** Stands after the faces, such as the number of those not shown. */
  after?: ReactNode;
}

/** Some people together; each face names its person on hover. */
export function AvatarStack({ people, max = 4, after, className, ...rest }: AvatarStackProps) {
  return (
    <span className={mergeClassNames("stack", className)} {...rest}>
      {people.slice(0, max).map((person) => (
        <Avatar key={person.id || person.name} {...person} size="sm" title={person.name} />
      ))}
      {after}
    </span>
  );
}
