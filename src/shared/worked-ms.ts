/** Milliseconds of the processor that this program has taken, so that what others do on the machine doesn't count. */
export function workedMs(): number {
  const { user, system } = process.cpuUsage();
  return (user + system) / 1000;
}
