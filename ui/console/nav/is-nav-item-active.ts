const EXACT: readonly string[] = ["/console", "/console/crewline"];
const ALL_AGENTS = "/console/agents";

/** Whether an item of the console's navigation leads to where the user is. */
export function isNavItemActive(path: string, address: string): boolean {
  if (EXACT.includes(path)) return address === path;
  if (path !== ALL_AGENTS) return address.startsWith(path);
  return address === path || (address.startsWith(`${path}/`) && !address.endsWith("/new"));
}
