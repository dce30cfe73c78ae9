/*
 * Answers storage requests from a record of pictures keyed by path. `answer` takes the bucket and
 * path from the address, then signs, shows, deletes or stores, and refuses a request by throwing.
 * A signed address ties two requests together: signing puts a token in a map, and a later GET must
 * bring that token for the same path. Pictures can be swapped as a whole through `memory`, while
 * tokens stay with the instance.
 */
import { json, Refusal } from "./failure";

interface StoredFile {
  type: string;
  bytes: Uint8Array;
}

const BUCKET = "profile-avatars";
/** Highest number of files in an account, including those of deleted profiles. */
const FILES = 201;

/**
 * Pictures by path. They are private: a user's folder is named after the user's id, and anyone else needs a
 * signed address.
 */
export class Files {
  memory: Record<string, StoredFile> = {};
  /** The path and expiry time of each signed address, by token. */
  readonly #signed = new Map<string, { path: string; until: number }>();

  /** `places` returns the paths at which a user may store a picture. */
  constructor(readonly places: (userId: string) => readonly string[]) {}

  forget(userId: string): void {
    for (const path of Object.keys(this.memory)) if (this.#owns(userId, path)) delete this.memory[path];
  }

  async answer(
    request: Request,
    address: string,
    token: string,
    userId: string | undefined,
  ): Promise<Response> {
    const isSigned = address.startsWith("sign/");
    const [bucket, ...rest] = address.replace(/^sign\//, "").split("/");
    // Decoding comes after the split, so an encoded slash can't move the border between bucket and
    // path.
    const path = decodeURIComponent(rest.join("/"));
    if (bucket !== BUCKET) throw new Refusal(404, "NoSuchBucket", "Bucket not found");
    if (isSigned && request.method === "GET") return this.#show(path, token);
    if (isSigned) {
      const { paths, expiresIn }: { paths: string[]; expiresIn: number } = await request.json();
      return json(paths.map((wanted) => this.#sign(wanted, expiresIn, userId)));
    }
    if (request.method === "DELETE") {
      const { prefixes }: { prefixes: string[] } = await request.json();
      // Paths that are missing or belong to someone else are left out of the answer instead of
      // failing the request.
      const removed = prefixes.filter((name) => this.#owns(userId, name) && name in this.memory);
      for (const name of removed) delete this.memory[name];
      return json(removed.map((name) => ({ name })));
    }
    // The target itself isn't counted, so an account with 201 files can still replace one of them
    // (200 others), but can't add another.
    const others = Object.keys(this.memory).filter((name) => this.#owns(userId, name) && name !== path);
    if (!userId || !this.places(userId).includes(path) || others.length >= FILES) {
      throw new Refusal(403, "AccessDenied", "new row violates row-level security policy");
    }
    if (path in this.memory && request.headers.get("x-upsert") !== "true") {
      throw new Refusal(409, "Duplicate", "The resource already exists");
    }
    const form = await request.formData();
    const file = [...form.values()].find((value) => value instanceof Blob);
    if (!file) throw new Refusal(400, "InvalidRequest", "There is no file in the request.");
    this.memory[path] = { type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) };
    return json({ Key: `${BUCKET}/${path}`, Id: path });
  }

  /**
   * The slash after the id matters: without it, user `7` would also own the folder of user `71`.
   */
  #owns(userId: string | undefined, path: string): boolean {
    return userId !== undefined && path.startsWith(`${userId}/`);
  }

  /**
   * A refused path becomes an entry with an error, so the other paths of the same request still
   * get their addresses.
   */
  #sign(path: string, seconds: number, userId: string | undefined) {
    if (!this.#owns(userId, path) || !(path in this.memory)) {
      return {
        path,
        signedURL: null,
        error: "Either the object does not exist or you do not have access to it",
      };
    }
    const token = crypto.randomUUID();
    this.#signed.set(token, { path, until: Date.now() + seconds * 1000 });
    return { path, signedURL: `/object/sign/${BUCKET}/${path}?token=${token}`, error: null };
  }

  #show(path: string, token: string): Response {
    const signed = this.#signed.get(token);
    const file = this.memory[path];
    // An unknown token gives no entry, so the path comparison fails before `until` is read.
    if (!file || signed?.path !== path || signed.until < Date.now()) {
      throw new Refusal(400, "InvalidJWT", "The address has expired.");
    }
    return new Response(new Uint8Array(file.bytes), { headers: { "Content-Type": file.type } });
  }
}
