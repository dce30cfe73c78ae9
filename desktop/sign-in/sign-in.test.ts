/*
 * Tests the checks on sign-in addresses and on the configuration, first as plain functions with
 * tables of cases. The loading tests then run the real fetch code against a local HTTP server,
 * which each test starts with its own answer.
 */
import { createServer, type RequestListener, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterEach, describe, expect, it } from "vitest";
import { simulatedNet } from "../../simulator/electron/net";
import {
  authCallbackFromArgv,
  isAllowedAuthStartUrl,
  isAuthCallbackUrl,
  validatePublicAuthConfig,
} from "../auth-contract";
import { createFetch } from "../network";
import { getPublicAuthConfig } from "./public-auth-config";

const BACKEND = "https://backend.orvanta.example";
const KEY = "sb_publishable-123.45";

it.each([
  ["ov-he-studio://auth/callback?code=1#x", true],
  ["OV-HE-STUDIO://auth/callback", true],
  ["ov-he-studio://auth/callback/", false],
  ["ov-he-studio://login/callback", false],
  ["https://auth/callback", false],
  [undefined, false],
])("%s comes from a sign-in: %s", (url, expected) => {
  // The scheme may be in capitals, but a slash after "callback" is already too much.
  expect(isAuthCallbackUrl(url)).toBe(expected);
  // The same address is also searched for among program arguments. A refused one gives an empty
  // string, not undefined.
  expect(authCallbackFromArgv(["electron", "--flag", String(url)])).toBe(expected ? url : "");
});

it.each([
  [`${BACKEND}/auth/v1/authorize?provider=google`, true],
  [`${BACKEND}/auth/v1/authorize/`, false],
  [`${BACKEND}.elsewhere.example/auth/v1/authorize`, false],
  [`https://someone@elsewhere.example/auth/v1/authorize`, false],
  [`${BACKEND.replace("https", "http")}/auth/v1/authorize`, false],
])("a sign-in may start at %s: %s", (url, expected) => {
  // The second refused host begins with the whole backend address, so a plain prefix comparison
  // would wrongly accept it.
  expect(isAllowedAuthStartUrl(url)).toBe(expected);
});

it.each([
  [{ supabaseUrl: `${BACKEND}/rest/v1`, supabasePublishableKey: ` ${KEY} `, secret: 1 }, null],
  [{ supabaseUrl: "https://elsewhere.example", supabasePublishableKey: "short" }, "unexpected project URL"],
  [{ supabaseUrl: BACKEND.replace("https", "http"), supabasePublishableKey: KEY }, "unexpected project URL"],
  [{ supabaseUrl: BACKEND, supabasePublishableKey: "x".repeat(19) }, "invalid publishable key"],
  [{ supabaseUrl: BACKEND, supabasePublishableKey: `${KEY}<script>` }, "invalid publishable key"],
  [null, "unexpected project URL"],
])("checks the configuration %j", (response, failure) => {
  // The second case has two faults but expects the URL message, so the URL must be checked before
  // the key.
  if (failure) expect(() => validatePublicAuthConfig(response)).toThrow(failure);
  else {
    // The path "/rest/v1", the spaces around the key and the extra "secret" field must all be gone
    // from the result.
    expect(validatePublicAuthConfig(response)).toEqual({ supabaseUrl: BACKEND, supabasePublishableKey: KEY });
  }
});

describe("loading the configuration", () => {
  let server: Server;
  afterEach(() => {
    // The test with half an answer leaves its connection open, and close() alone would wait for
    // it.
    server.closeAllConnections();
    server.close();
  });

  async function ask(answer: RequestListener, timeout?: number) {
    server = createServer(answer);
    // Port 0 lets the system pick a free port, which the next line reads back.
    await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening));
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const fetch = createFetch(simulatedNet({ "orvanta.example": address }) as never);
    return getPublicAuthConfig(fetch, timeout ? { timeout } : {});
  }
  const config = JSON.stringify({ supabaseUrl: BACKEND, supabasePublishableKey: KEY });

  it("returns the maker's configuration", async () => {
    await expect(
      ask(({ url, headers }, response) => {
        expect([url, headers.accept]).toEqual(["/api/public-config", "application/json"]);
        response.end(config);
      }),
    ).resolves.toMatchObject({ supabaseUrl: BACKEND });
  });

  it.each<[string, RequestListener, string]>([
    ["an error", (_request, response) => response.writeHead(503).end(), "(HTTP 503)"],
    ["a status that HTTP doesn't have", (_request, response) => response.writeHead(799).end(), "status"],
    ["no JSON", (_request, response) => response.end("<html>"), "JSON"],
    ["an endless answer", (_request, response) => response.end(" ".repeat(70_000)), "unexpectedly large"],
    ["a lost connection", (request) => request.socket.destroy(), "socket hang up"],
  ])("fails on %s", async (_name, answer, message) => {
    // The endless answer has 70,000 spaces, more than the 65,536 bytes allowed, so it fails on its
    // size before anything parses it.
    await expect(ask(answer)).rejects.toThrow(message);
  });

  it("has a time limit, which includes the rest of the answer", async () => {
    // Sends the headers and nine characters but never ends the answer. The request itself
    // succeeds, and only reading the body runs into the 100 ms limit.
    const half: RequestListener = (_request, response) => void response.write(config.slice(0, 9));
    await expect(ask(half, 100)).rejects.toThrow("Public sign-in configuration timed out.");
  });
});
