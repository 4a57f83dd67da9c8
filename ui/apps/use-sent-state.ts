import { useEffect, useState } from "react";
import { useLocation, useNavigate } from "react-router";

/** What another page has sent along with the address. It counts once: whoever comes back to the page finds it gone. */
export function useSentState(read: (state: unknown) => string | null): string | null {
  const { state, pathname } = useLocation();
  const navigate = useNavigate();
  const sent = read(state);
  const [taken, setTaken] = useState(sent);
  if (sent !== null && sent !== taken) setTaken(sent);
  useEffect(() => {
    if (sent !== null) void navigate(pathname, { replace: true });
  }, [sent, pathname, navigate]);
  return taken;
}
