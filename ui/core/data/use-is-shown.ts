import { type RefObject, useEffect, useRef } from "react";

/** Whether the component is still on screen, for answers that come late. */
export function useIsShown(): Readonly<RefObject<boolean>> {
  const isShown = useRef(true);
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
    };
  }, []);
  return isShown;
}
