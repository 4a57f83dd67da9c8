const ROLE_PREFIX = "vantel-llm/";
const ROLES = ["default", "coding", "cheap-bulk", "reasoning", "frontier", "research"];

/** The short label of a model's id, as chips and badges show it. */
export function modelDisplayName(id: string | null | undefined): string {
  if (!id) return "";
  if (!id.startsWith(ROLE_PREFIX)) return id.replace(/^claude-/, "").replace(/-\d{8}$/, "");
  const role = id.slice(ROLE_PREFIX.length);
  if (!ROLES.includes(role)) return role;
  const label = role.replaceAll("-", " ");
  return label.charAt(0).toUpperCase() + label.slice(1);
}
