import { parentPort, workerData } from "node:worker_threads";
import { register } from "tsx/esm/api";

// A thread of its own doesn't know TypeScript yet.
register();
const { module, maker, product } = workerData;
parentPort.postMessage(await (await import(module))[maker](product));
