declare const process: { cpuUsage(since?: object): { user: number } };

/** How much processor time this process needs for the task, in milliseconds. Other programs do not change it. */
export function processorTime(task: () => void) {
  const begin = process.cpuUsage();
  task();
  return process.cpuUsage(begin).user / 1000;
}
