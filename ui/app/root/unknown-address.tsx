import { tellGone } from "@core";
import { useEffect } from "react";
import { useNavigate } from "react-router";

/** For an address that leads nowhere, such as one from an old link. */
export function UnknownAddress() {
  const navigate = useNavigate();
  useEffect(() => {
    tellGone("This page");
    void navigate("/chat", { replace: true });
  }, [navigate]);
  return null;
}
