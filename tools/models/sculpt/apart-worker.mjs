import { parentPort, workerData } from "node:worker_threads";
import { register } from "tsx/esm/api";

// A new thread can't run TypeScript yet.
register();
const { module, maker, product } = workerData;
parentPort.postMessage(await (await import(module))[maker](product));
