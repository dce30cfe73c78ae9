/*
 * Runs the imported bench suite as soon as this loads.
 */
import { testBench } from "./test/bench-suite";

testBench();
