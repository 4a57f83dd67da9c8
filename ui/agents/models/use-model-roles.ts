import { requestJson, takeAnswer } from "@core";
import { useEffect, useState } from "react";
import { MODEL_ROLE_OPTIONS, type ModelRoleOption, parseModelRoles } from "./model-roles";

let shared: Promise<readonly ModelRoleOption[]> | null = null;

function parseOfferedRoles(answer: unknown): ModelRoleOption[] {
  const roles = parseModelRoles(answer);
  if (roles.length === 0) throw new Error("The engine lists no model role");
  return roles;
}

/** The roles that agents can have, asked for once. Without an answer the built-in ones, and the next caller asks again. */
export function fetchModelRoles(): Promise<readonly ModelRoleOption[]> {
  shared ??= requestJson("/api/models", { parse: parseOfferedRoles }).catch(() => {
    shared = null;
    return MODEL_ROLE_OPTIONS;
  });
  return shared;
}

export function useModelRoles(): readonly ModelRoleOption[] {
  const [roles, setRoles] = useState(MODEL_ROLE_OPTIONS);
  useEffect(() => takeAnswer(fetchModelRoles(), setRoles), []);
  return roles;
}
