declare const process: { cpuUsage(since?: object): { user: number } };

/** How long this process computes for the task, in milliseconds, however busy the computer is. */
export function processorTime(task: () => void) {
  const begin = process.cpuUsage();
  task();
  return process.cpuUsage(begin).user / 1000;
}
