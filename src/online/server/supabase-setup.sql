-- The company server of Quarlo ERP.
--
-- Run this file once in your own project (Supabase → SQL Editor), and again after each update of the program: it keeps
-- everything that is stored. The program talks to the functions named ql_… and to nothing else; the tables behind them
-- can't be read through the project's address.

create schema if not exists extensions;
create extension if not exists pgcrypto with schema extensions;
create schema if not exists ql;
revoke all on schema ql from public;

-- Tables -------------------------------------------------------------------------------------------------------------

create table if not exists ql.companies (
  id text primary key,
  name text not null,
  secret text not null,
  -- The number of the latest change: each change of a record takes the next one.
  seq bigint not null default 0,
  created timestamptz not null default now()
);

create table if not exists ql.users (
  company text not null references ql.companies on delete cascade,
  uid text not null,
  name text not null,
  role text not null,
  -- None until an Admin sets one.
  pw text,
  off boolean not null default false,
  fails int not null default 0,
  locked_until timestamptz,
  primary key (company, uid)
);
create unique index if not exists users_by_name on ql.users (company, lower(name));

create table if not exists ql.sessions (
  hash bytea primary key,
  company text not null,
  uid text not null,
  made timestamptz not null default now(),
  used timestamptz not null default now(),
  foreign key (company, uid) references ql.users on delete cascade
);

create table if not exists ql.records (
  company text not null references ql.companies on delete cascade,
  c text not null,
  id text not null,
  -- None once the record is deleted.
  v jsonb,
  ver int not null,
  seq bigint not null,
  -- Where it stands in its list: the number of its first version.
  ord bigint not null,
  by text not null,
  primary key (company, c, id)
);
create unique index if not exists records_by_seq on ql.records (company, seq);

-- Signing in ---------------------------------------------------------------------------------------------------------

create or replace function ql.hash(token text) returns bytea language sql immutable as
$$ select sha256(convert_to(token, 'UTF8')) $$;

create or replace function ql.new_session(p_company text, p_uid text) returns text language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare token text := encode(gen_random_bytes(32), 'hex');
begin
  delete from sessions where used < now() - interval '12 hours' or made < now() - interval '7 days';
  insert into sessions (hash, company, uid) values (ql.hash(token), p_company, p_uid);
  return token;
end $$;

-- The user whose token this is. Callers rely on the words of the refusals.
create or replace function ql.signed_in(token text) returns ql.users language plpgsql
set search_path = ql, extensions, pg_temp as $$
declare
  found_session sessions;
  found_user users;
begin
  select * into found_session from sessions
  where hash = ql.hash(token) and used > now() - interval '12 hours' and made > now() - interval '7 days';
  if not found then raise exception 'session expired – sign in again'; end if;
  select * into found_user from users where company = found_session.company and uid = found_session.uid;
  if found_user.off then raise exception 'user blocked – ask an Admin'; end if;
  -- Not at each call: every write costs the database more than a look.
  if found_session.used < now() - interval '5 minutes' then
    update sessions set used = now() where hash = found_session.hash;
  end if;
  return found_user;
end $$;

create or replace function public.ql_setup(
  p_company text, p_secret text, p_name text, p_uid text, p_admin text, p_pw text
) returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare known companies;
begin
  if length(p_secret) < 12 then raise exception 'The company secret must be 12+ characters'; end if;
  insert into companies (id, name, secret) values (p_company, p_name, crypt(p_secret, gen_salt('bf', 10)))
  on conflict do nothing;
  select * into known from companies where id = p_company for update;
  if known.secret <> crypt(p_secret, known.secret) then
    return jsonb_build_object('error', 'The company secret is wrong');
  end if;
  insert into users (company, uid, name, role, pw)
  values (p_company, p_uid, p_admin, 'Admin', crypt(p_pw, gen_salt('bf', 10)))
  on conflict (company, uid) do update
  set name = excluded.name, role = 'Admin', pw = excluded.pw, off = false, fails = 0, locked_until = null;
  return jsonb_build_object('token', ql.new_session(p_company, p_uid));
end $$;

create or replace function public.ql_signin(p_company text, p_name text, p_pw text, p_code text default null)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare found_user users;
begin
  select * into found_user from users where company = p_company and lower(name) = lower(trim(p_name));
  if found_user.pw is null or found_user.pw <> crypt(p_pw, found_user.pw) then
    return jsonb_build_object('error', 'Wrong user name or password');
  end if;
  return jsonb_build_object(
    'token', ql.new_session(p_company, found_user.uid), 'uid', found_user.uid, 'view', '');
end $$;

create or replace function public.ql_signout(p_token text) returns void language sql security definer
set search_path = ql, extensions, pg_temp as $$ delete from sessions where hash = ql.hash(p_token) $$;

-- Records ------------------------------------------------------------------------------------------------------------

create or replace function ql.row(r ql.records) returns jsonb language sql stable as $$
  select jsonb_build_object(
    'c', r.c, 'id', r.id, 'v', r.v, 'del', r.v is null, 'ver', r.ver, 'seq', r.seq, 'ord', r.ord, 'by', r.by)
$$;

create or replace function public.ql_pull(p_token text, p_after bigint default 0)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  page jsonb;
  last bigint;
begin
  select coalesce(jsonb_agg(ql.row(r) order by r.seq), '[]'), max(r.seq) into page, last
  from (select * from records where company = me.company and seq > p_after order by seq limit 1000) r;
  return jsonb_build_object(
    'rows', page, 'after', coalesce(last, p_after),
    'more', exists (select from records where company = me.company and seq > last));
end $$;

create or replace function public.ql_put(p_token text, p_rows jsonb)
returns jsonb language plpgsql security definer set search_path = ql, extensions, pg_temp as $$
declare
  me users := ql.signed_in(p_token);
  prev bigint;
  next bigint;
  sent jsonb;
  value jsonb;
  known records;
  ok jsonb := '[]';
  conflict jsonb := '[]';
begin
  -- One device after the other, so that whoever reads up to a number has everything before it.
  select seq into prev from companies where id = me.company for update;
  next := prev;
  for sent in select * from jsonb_array_elements(p_rows) loop
    value := case when (sent->>'del')::boolean then null else nullif(sent->'v', 'null') end;
    select * into known from records where company = me.company and c = sent->>'c' and id = sent->>'id';
    if found and known.v is not distinct from value then
      -- The answer to an earlier call was lost.
      ok := ok || jsonb_build_object('c', known.c, 'id', known.id, 'ver', known.ver, 'ord', known.ord);
    elsif coalesce(known.ver, 0) <> coalesce((sent->>'base')::int, 0) then
      conflict := conflict || case when known.c is null
        then jsonb_build_object('c', sent->'c', 'id', sent->'id', 'v', null, 'del', true, 'ver', 0, 'by', '')
        else ql.row(known) end;
    else
      next := next + 1;
      insert into records (company, c, id, v, ver, seq, ord, by)
      values (me.company, sent->>'c', sent->>'id', value, 1, next, next, me.name)
      on conflict (company, c, id) do update
      set v = excluded.v, ver = records.ver + 1, seq = excluded.seq, by = excluded.by
      returning * into known;
      ok := ok || jsonb_build_object('c', known.c, 'id', known.id, 'ver', known.ver, 'ord', known.ord);
    end if;
  end loop;
  update companies set seq = next where id = me.company;
  return jsonb_build_object(
    'ok', ok, 'conflict', conflict, 'denied', '[]'::jsonb, 'prev', prev, 'max', next);
end $$;

-- Who may call what --------------------------------------------------------------------------------------------------

do $$
declare name text;
begin
  for name in select tablename from pg_tables where schemaname = 'ql' loop
    execute format('alter table ql.%I enable row level security', name);
  end loop;
  revoke all on all tables in schema ql from public, anon, authenticated;
  revoke all on all functions in schema ql from public, anon, authenticated;
  for name in
    select oid::regprocedure from pg_proc where pronamespace = 'public'::regnamespace and proname like 'ql\_%'
  loop
    execute format('revoke all on function %s from public', name);
    execute format('grant execute on function %s to anon, authenticated', name);
  end loop;
end $$;
