import type { ComponentProps } from "react";
import { accentAttribute, mergeClassNames, tweakCssVariables, useNewLookTweaks } from "../look";
import { useIsDarkTheme } from "../theme";

export interface SkinProps extends Omit<ComponentProps<"div">, "style"> {
  as?: "div" | "main";
}

/** The element around a whole screen that carries the look: theme, accent and what the user has chosen. */
export function Skin({ as: Element = "div", className, ...rest }: SkinProps) {
  const [tweaks] = useNewLookTweaks();
  return (
    <Element
      className={mergeClassNames("tq", className)}
      data-theme={useIsDarkTheme() ? "dark" : "light"}
      data-accent={accentAttribute(tweaks)}
      style={tweakCssVariables(tweaks)}
      {...rest}
    />
  );
}
