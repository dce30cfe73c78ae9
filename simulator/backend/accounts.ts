/*
 * Simulates a sign-in service in memory. `answer` picks the operation by method and path. A mailed
 * code or a Google ticket leads to a user, created at the first sign-in, and `#open` then issues
 * an access token and a refresh token. Access tokens are looked up until they expire, while
 * refresh tokens are exchanged for new pairs. All of this state sits in `memory`, and failures are
 * thrown as `Refusal`.
 */
import { json, Refusal } from "./failure";

export interface User {
  id: string;
  email: string;
  created_at: string;
  user_metadata: Record<string, unknown>;
}

export interface Mail {
  readonly to: string;
  readonly code: string;
}

/** A sign-in on one computer. */
interface Session {
  /**
   * Stays the same through all renewals, so that one sign-out finds every refresh token of the
   * sign-in.
   */
  readonly id: string;
  readonly userId: string;
  /** The refresh token that replaces the current one. Until the client uses it, both work. */
  next?: string;
}

/** Everything that is kept when the server restarts. */
export interface AccountsMemory {
  users: User[];
  /** Codes by the e-mail address that they were sent to. */
  codes: Record<string, string>;
  /** Google sign-ins that haven't been exchanged for a session yet. */
  tickets: Record<string, { email: string; challenge: string }>;
  /** Sessions by refresh token. */
  sessions: Record<string, Session>;
  /** The user of each access token, and the time at which it expires. */
  access: Record<string, Session & { until: number }>;
}

const SESSION_SECONDS = 3600;
const GOOGLE_ACCOUNT = "player@gmail.example";

const base64url = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll("+", "-")
    .replaceAll("/", "_")
    .replaceAll("=", "");
/**
 * Encodes to UTF-8 first, because `btoa` throws on characters above 255, which an e-mail address
 * may contain.
 */
const encoded = (value: object) => base64url(new TextEncoder().encode(JSON.stringify(value)));
/**
 * 24 bytes become 32 characters without a dot, so an access token has exactly three parts.
 */
const randomText = () => base64url(crypto.getRandomValues(new Uint8Array(24)));

const tokenOf = ({ headers }: Request) => headers.get("Authorization")?.replace("Bearer ", "") ?? "";

/** Handles sign-in with a mailed code or with Google, and the resulting sessions. */
export class Accounts {
  readonly mails: Mail[] = [];
  memory: AccountsMemory = { users: [], codes: {}, tickets: {}, sessions: {}, access: {} };

  /**
   * `now` has to count in milliseconds: expiry adds seconds times 1000 to it.
   */
  constructor(
    readonly onMail: (mail: Mail) => void,
    readonly now: () => number,
  ) {}

  /**
   * Returns the user id of the request's access token, even if the user was deleted since. Returns undefined without a
   * token.
   */
  userIdOf(request: Request): string | undefined {
    const token = tokenOf(request);
    // Access tokens consist of parts joined by dots. Anything without a dot counts as no token and
    // isn't refused here.
    if (!token.includes(".")) return undefined;
    const access = this.memory.access[token];
    // An unknown token gets the same answer as an expired one, since `#open` removes expired
    // tokens from memory.
    if (!access || access.until < this.now()) throw new Refusal(401, "PGRST301", "JWT expired");
    return access.userId;
  }

  userWithId(id: string | undefined): User | undefined {
    return this.memory.users.find((user) => user.id === id);
  }

  async answer(request: Request, path: string, query: URLSearchParams): Promise<Response> {
    // A body that isn't JSON is treated as empty, so the operation itself refuses the missing
    // fields.
    const body = request.method === "GET" ? {} : await request.json().catch(() => ({}));
    switch (`${request.method} ${path}`) {
      case "POST otp":
        this.#mailCode(String(body.email ?? ""));
        return json({});
      case "POST verify":
        return json(this.#verify(String(body.email ?? ""), String(body.token ?? "")));
      case "POST token":
        return json(
          query.get("grant_type") === "pkce"
            ? await this.#exchange(String(body.auth_code), String(body.code_verifier))
            : this.#refresh(String(body.refresh_token)),
        );
      case "GET user":
        return json(this.#signedIn(request));
      case "PUT user": {
        const user = this.#signedIn(request);
        // Merges the new data: keys that the request doesn't name keep their values.
        Object.assign(user.user_metadata, body.data);
        return json(user);
      }
      case "POST logout": {
        const { id } = this.#signedIn(request);
        const own = this.memory.access[tokenOf(request)]?.id;
        const scope = query.get("scope") ?? "global";
        // "global" ends all sessions of the user. Otherwise the session's id is compared with the
        // one of the request's token: "local" needs them equal, "others" needs them different.
        this.#end(
          (session) =>
            session.userId === id && (scope === "global" || (session.id === own) === (scope === "local")),
        );
        return json(null, 204);
      }
      default:
        throw new Refusal(404, "not_found", "There is no such sign-in service.");
    }
  }

  /** Returns the address to which Google's page sends the user after choosing an account. */
  returnFromGoogle(address: URL): string {
    const ticket = randomText();
    const challenge = address.searchParams.get("code_challenge") ?? "";
    this.memory.tickets[ticket] = { email: GOOGLE_ACCOUNT, challenge };
    const back = new URL(address.searchParams.get("redirect_to") ?? "");
    // `set` keeps the other parameters of the return address. The client sends this code back as
    // `auth_code`.
    back.searchParams.set("code", ticket);
    return back.href;
  }

  /**
   * Access tokens of the user still yield the id, but `#signedIn` refuses them because the user is
   * gone.
   */
  forget({ id }: User): void {
    this.memory.users = this.memory.users.filter((user) => user.id !== id);
    this.#end(({ userId }) => userId === id);
  }

  /** Ends sessions. Their access tokens stay valid until they expire. */
  #end(ends: (session: Session) => boolean): void {
    const { sessions } = this.memory;
    for (const [token, session] of Object.entries(sessions)) if (ends(session)) delete sessions[token];
  }

  #signedIn(request: Request): User {
    const user = this.userWithId(this.userIdOf(request));
    if (!user) throw new Refusal(401, "no_authorization", "This endpoint requires a valid Bearer token");
    return user;
  }

  #mailCode(email: string): void {
    if (!/^[^@\s]+@[^@\s]+\.[^@\s]+$/.test(email)) {
      throw new Refusal(400, "validation_failed", "Unable to validate email address: invalid format");
    }
    // The remainder is 0 to 899,999, so the code always has six digits: 900,005 gives 5 and thus
    // 100005.
    const code = String(100_000 + ((crypto.getRandomValues(new Uint32Array(1))[0] ?? 0) % 900_000));
    // A newer code for the same address replaces the former one.
    this.memory.codes[email] = code;
    const mail = { to: email, code };
    this.mails.push(mail);
    this.onMail(mail);
  }

  #verify(email: string, code: string) {
    if (this.memory.codes[email] !== code) {
      throw new Refusal(403, "otp_expired", "Token has expired or is invalid");
    }
    // The code works once. A wrong attempt doesn't get here and leaves it valid.
    delete this.memory.codes[email];
    return this.#open(this.#userWith(email));
  }

  async #exchange(ticketName: string, verifier: string) {
    const { [ticketName]: ticket, ...others } = this.memory.tickets;
    // The ticket is removed before the wait for the digest, so a parallel request can't use it
    // too. A wrong verifier also uses it up.
    this.memory.tickets = others;
    const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(verifier));
    if (!ticket || ticket.challenge !== base64url(new Uint8Array(digest))) {
      throw new Refusal(
        400,
        "bad_code_verifier",
        "code challenge does not match previously saved code verifier",
      );
    }
    const user = this.#userWith(ticket.email);
    // The stored data comes last, so a name that the user has set wins over the default.
    user.user_metadata = { full_name: "Alex Player", ...user.user_metadata };
    return this.#open(user);
  }

  #refresh(token: string) {
    const { sessions } = this.memory;
    const session = sessions[token];
    const user = this.userWithId(session?.userId);
    if (!user)
      throw new Refusal(400, "refresh_token_not_found", "Invalid Refresh Token: Refresh Token Not Found");
    // Using a replacement proves that it arrived, so the token before it ends. If A was renewed to
    // B, A still works until B is used.
    for (const [former, { next }] of Object.entries(sessions)) if (next === token) delete sessions[former];
    // Passing the session keeps its id. If it already has a `next`, a repeated renewal of A
    // returns B again, not a third token.
    const answer = this.#open(user, session);
    if (session) session.next = answer.refresh_token;
    return answer;
  }

  /**
   * Mailed codes and Google share this lookup, so the same address leads to the same user either
   * way.
   */
  #userWith(email: string): User {
    const { users } = this.memory;
    const known = users.find((user) => user.email === email);
    if (known) return known;
    const user = {
      id: crypto.randomUUID(),
      email,
      created_at: new Date(this.now()).toISOString(),
      user_metadata: {},
    };
    users.push(user);
    return user;
  }

  /**
   * Without a session, both defaults apply and a new sign-in begins.
   */
  #open(user: User, { id = crypto.randomUUID() as string, next = randomText() }: Partial<Session> = {}) {
    const until = this.now() + SESSION_SECONDS * 1000;
    const expires_at = Math.floor(until / 1000);
    const claims = { sub: user.id, email: user.email, role: "authenticated", exp: expires_at };
    // The random last part keeps tokens different even if they are issued to one user within the
    // same second.
    const access_token = [encoded({ alg: "HS256", typ: "JWT" }), encoded(claims), randomText()].join(".");
    const { sessions, access } = this.memory;
    // Expired tokens are cleared at each sign-in and renewal, so they don't pile up.
    for (const [token, { until }] of Object.entries(access)) if (until < this.now()) delete access[token];
    access[access_token] = { id, userId: user.id, until };
    sessions[next] = { id, userId: user.id };
    return {
      access_token,
      refresh_token: next,
      token_type: "bearer",
      expires_in: SESSION_SECONDS,
      expires_at,
      user,
    };
  }
}
