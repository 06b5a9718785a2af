/*
 * Draws lists of passes with OpenGL ES and skips a clearing pass whose target already shows the
 * same picture. Draw hashes what goes into a pass and compares the result with the number kept for
 * its target or the screen. If they differ, the list's quads are uploaded once, the target is
 * bound and the draws follow. Textures, meshes, targets and programs reach OpenGL at their first
 * use, and objects keep their GL names beside the number of the context that made them. Start must
 * come before drawing; after Stop and another Start, objects see a different context number and
 * are handed over anew.
 */
#include "platform/draw/Gpu.h"

#include <GLES3/gl3.h>

#include <algorithm>
#include <cstddef>
#include <cstring>
#include <map>
#include <utility>

#include "platform/device/Log.h"
#include "platform/device/Screen.h"
#include "platform/draw/Mesh.h"
#include "platform/objects/Time.h"
#include "platform/picture/PictureSheet.h"
#include "platform/text/LetterAtlas.h"

namespace nimbrel::platform {
namespace {

// Inputs of the vertices, by their places in every program.
enum Input : GLuint { Position, Uv, Tint, Place, Edge, Bones, Weights, Normal };

// Has no version line, since Compile puts the head in front. With BENDS a bone takes three rows of
// the block, so bone 2 has rows 6, 7 and 8, and Row blends one row of four bones by their weights.
// The matrix is transposed because GLSL builds it from columns. The bones then replace ToWorld
// altogether, so they must lead to world space by themselves.
constexpr const char* vertexSource = R"(
layout(location = 0) in vec3 position;
layout(location = 1) in vec3 uv;
layout(location = 2) in vec4 tint;
layout(location = 3) in vec2 place;
layout(location = 4) in vec4 edge;
layout(location = 5) in uvec4 bones;
layout(location = 6) in vec4 weights;
layout(location = 7) in vec3 normal;
uniform mat4 ToClip, ToWorld;
out vec3 atUv, atWorld, atNormal;
out vec4 atTint;
out vec2 atPlace;
flat out vec4 atEdge;
#ifdef BENDS
layout(std140) uniform BoneRows { vec4 rows[768]; };
vec4 Row(uint row) {
  return weights.x * rows[3u * bones.x + row] + weights.y * rows[3u * bones.y + row] +
         weights.z * rows[3u * bones.z + row] + weights.w * rows[3u * bones.w + row];
}
#endif
void main() {
  vec4 world = ToWorld * vec4(position, 1.0);
  atNormal = mat3(ToWorld) * normal;
#ifdef BENDS
  mat4 bend = transpose(mat4(Row(0u), Row(1u), Row(2u), vec4(0.0, 0.0, 0.0, 1.0)));
  world = bend * vec4(position, 1.0);
  atNormal = mat3(bend) * normal;
#endif
  gl_Position = ToClip * world;
  atWorld = world.xyz;
  atUv = uv;
  atTint = tint;
  atPlace = place;
  atEdge = edge;
}
)";

// An atEdge.x of zero means a picture, anything else a letter whose outline lies where the
// distance equals atEdge.x: cover is 0.5 there and reaches 0 and 1 half a width to either side.
// The 1.001 keeps the division from becoming 0 / 0 when front and atEdge.w are both 1. The last
// line makes the compiler count lines from the start of the shader's own source, so its messages
// fit that file.
constexpr const char* pixelSource = R"(
in vec3 atUv, atWorld, atNormal;
in vec4 atTint;
in vec2 atPlace;
flat in vec4 atEdge;
out vec4 result;
uniform sampler2D _MainTex;
uniform sampler2D Letters;
uniform float _Time;
struct Pixel { vec2 Uv; float Layer; vec2 Place; vec4 Color; vec3 World; vec3 Normal; };
vec4 Texel(vec2 uv) {
  if (atEdge.x == 0.0) return texture(_MainTex, uv);
  // How much the distance changes from this pixel to the next.
  float sharp = length(fwidth(uv) * LETTERS_SIZE) * 0.35 / LETTERS_SPREAD;
  float cover = clamp((texture(Letters, uv).r - atEdge.x) / max(sharp, atEdge.y) + 0.5, 0.0, 1.0);
  if (atEdge.z > 0.0) {
    // As much as leaves both together as dense as each is alone.
    float front = clamp((texture(Letters, atPlace).r - atEdge.z) / sharp + 0.5, 0.0, 1.0);
    cover *= (1.001 - front) / (1.001 - front * atEdge.w);
  }
  return vec4(cover);
}
#line 1
)";

constexpr const char* plainSource = "vec4 Shade(Pixel pixel) { return Texel(pixel.Uv) * pixel.Color; }\n";

// Follows the shader's own source, because Shade must be defined before it is called. The tiny z
// keeps normalize from dividing by zero when a normal is zero.
constexpr const char* mainSource = R"(
void main() {
  result = Shade(Pixel(atUv.xy, atUv.z, atPlace, atTint, atWorld, normalize(atNormal + vec3(0.0, 0.0, 1e-6))));
}
)";

struct Uniform {
  Property Name;
  GLint Location;
  GLenum Type;
  GLint Unit;  // of textures
};

// A Name of 0 marks a program that couldn't be built. OpenGL ignores values set at location -1, so
// a matrix that the shader doesn't use needs no check.
struct Program {
  GLuint Name = 0;
  GLint ToClip = -1, ToWorld = -1;
  std::vector<Uniform> Uniforms;
};

// The order of the values counts. For the same value both steps can be undone, as the factor is
// odd, so two different hashes stay different. The shift brings the high bits down, which a
// multiplication alone wouldn't do.
std::uint64_t Mix(std::uint64_t hash, std::uint64_t value) {
  hash = (hash ^ value) * 0x9E3779B97F4A7C15ull;
  return hash ^ (hash >> 29);
}

// Four sums side by side, since each waits for its own multiplication only.
std::uint64_t MixBytes(std::uint64_t hash, const void* bytes, std::size_t size) {
  const char* at = static_cast<const char*>(bytes);
  std::uint64_t sums[4] = {hash, hash + 1, hash + 2, hash + 3}, words[4];
  for (; size >= sizeof words; size -= sizeof words, at += sizeof words) {
    std::memcpy(words, at, sizeof words);
    for (int i = 0; i < 4; ++i) sums[i] = Mix(sums[i], words[i]);
  }
  // The rest is shorter than 32 bytes and is filled up with zeros. Of 72 bytes, two rounds take 64
  // and the last 8 land in words[0]. The four sums are then joined one after the other.
  words[0] = words[1] = words[2] = words[3] = 0;
  std::memcpy(words, at, size);
  for (int i = 0; i < 4; ++i) hash = Mix(hash, Mix(sums[i], words[i]));
  return hash;
}

template <class T>
std::uint64_t MixRange(std::uint64_t hash, const std::vector<T>& list, std::size_t first, std::size_t count) {
  return MixBytes(hash, list.data() + first, count * sizeof(T));
}

}  // namespace

// Holds what belongs to the current context, and during Draw the list being drawn. The private
// methods read _list, so they work only within a Draw.
class Gpu::Work {
 public:
  bool IsOn = false;
  // Start counts it up, so the first context is 1 and 0 remains for objects that have no GL names
  // yet.
  std::uint32_t Context = 0;
  // The hash of what the screen shows, or 0 when that is unknown and the next pass has to be
  // drawn.
  std::uint64_t ScreenContent = 0;

  bool Start() {
    // Makes the names of earlier contexts stale at once, without visiting the objects that hold
    // them.
    ++Context;
    glGenVertexArrays(1, &_quads);
    glGenBuffers(1, &_vertices);
    glGenBuffers(1, &_indexes);
    glGenBuffers(1, &_bones);
    glBindVertexArray(_quads);
    glBindBuffer(GL_ARRAY_BUFFER, _vertices);
    // The vertex array remembers this binding, which is why Upload can fill the indexes after
    // binding _quads alone.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, _indexes);
    using Vertex = DrawList::Vertex;
    // With isShare the whole numbers arrive as 0..1, so a byte of 255 becomes 1.0. The offset
    // counts from the start of the buffer bound above.
    const auto input = [](GLuint place, GLint size, GLenum type, bool isShare, std::size_t offset) {
      glEnableVertexAttribArray(place);
      glVertexAttribPointer(place, size, type, isShare, sizeof(Vertex), reinterpret_cast<void*>(offset));
    };
    input(Position, 3, GL_FLOAT, false, offsetof(Vertex, Position));
    // Two numbers for a vec3: OpenGL fills in 0 for the third, so Layer is 0 for quads.
    input(Uv, 2, GL_FLOAT, false, offsetof(Vertex, Uv));
    input(Tint, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, Color));
    input(Place, 2, GL_UNSIGNED_SHORT, true, offsetof(Vertex, PlaceX));
    input(Edge, 4, GL_UNSIGNED_BYTE, true, offsetof(Vertex, Edge));
    glBindVertexArray(0);
    // What a mesh doesn't say about its vertices.
    glVertexAttrib4f(Tint, 1, 1, 1, 1);
    // The quads have no normals and use this one too. Place and Edge keep OpenGL's initial 0, 0,
    // 0, 1 for meshes, so atEdge.x is 0 and Texel reads _MainTex.
    glVertexAttrib4f(Normal, 0, 0, 1, 0);
    // The index buffer is new and empty. With the count of an earlier context, Upload would leave
    // it unfilled.
    _indexedQuads = 0;
    // Building the plain shader is the test of whether the context will do; the program stays in
    // _programs for the draws without a material.
    IsOn = ProgramFor(nullptr, false) != nullptr;
    return IsOn;
  }

  void Stop() {
    // Everything else goes with the context.
    _programs.clear();
    // The next context starts with an unknown screen, so an equal hash must not keep its first
    // pass from being drawn.
    ScreenContent = 0;
    IsOn = false;
  }

  bool Draw(const DrawList& list) {
    _list = &list;
    _isUploaded = false;
    bool drewScreen = false;
    for (const DrawList::Pass& pass : list.Passes) {
      std::uint64_t& content = pass.Target ? pass.Target->_content : ScreenContent;
      // A pass that doesn't clear draws over what is there, so its hash goes on from the previous
      // content. One that clears starts from 0 and gives the same number whenever its inputs are
      // the same.
      const std::uint64_t next = ContentOf(pass, pass.ClearsColor ? 0 : content);
      // The number stored in a target may come from an earlier context, whose pixels are gone.
      const bool isThere = !pass.Target || pass.Target->_targetNames.Context == Context;
      if (pass.ClearsColor && next == content && isThere) continue;
      // Stored before the later passes are hashed, so a pass that shows this target as a texture
      // gets a new hash as well.
      content = next;
      drewScreen |= !pass.Target;
      CarryOut(pass);
    }
    return drewScreen;
  }

  Picture Read(const RenderTexture* target) {
    const Vector2 size = target ? target->Size() : Screen::Size;
    Picture picture(static_cast<int>(size.x), static_cast<int>(size.y));
    BindTarget(target);
    // The first row read is the lowest one. Rows of four-byte texels fit the default alignment, so
    // no gaps arise between them.
    glReadPixels(0, 0, picture.Width, picture.Height, GL_RGBA, GL_UNSIGNED_BYTE, picture.Texels.data());
    return picture;
  }

  void Release(const GpuNames& names) {
    // Names of an earlier context went with it, and the same numbers may belong to other objects
    // by now.
    if (!IsOn || names.Context != Context) return;
    const auto& name = names.Names;
    switch (names.Of) {
      case GpuNames::Kind::Texture:
        glDeleteTextures(1, &name[0]);
        break;
      case GpuNames::Kind::Target:
        glDeleteFramebuffers(1, &name[0]);
        // Stays 0 for a target without depth, which OpenGL ignores. The colour texture isn't
        // deleted here, since its name is kept in the target's other GpuNames.
        glDeleteRenderbuffers(1, &name[1]);
        break;
      case GpuNames::Kind::Mesh:
        glDeleteVertexArrays(1, &name[0]);
        glDeleteBuffers(2, &name[1]);
        break;
    }
  }

 private:
  // ---------------------------------------------------------------- what has changed

  static std::uint32_t LookOf(const Texture& texture) {
    // Is at least 1, so that 0 can stand for "not set yet" in NameOf. A filter of 1 with a wrap of
    // 1 gives 1 + 1 + 2 = 4; the sums stay distinct as long as the filter is 0 or 1.
    return 1 + static_cast<std::uint32_t>(texture.Filter) + 2 * static_cast<std::uint32_t>(texture.Wrap);
  }
  static std::uint64_t ContentOf(const Texture& texture) { return Mix(texture._content, LookOf(texture)); }

  // Whatever changes the picture has to go in here, or the pass is skipped although it should look
  // different. Blending and depth need no part of their own: they are read from the shader's
  // source, whose hash is _number.
  std::uint64_t ContentOf(const DrawList::Pass& pass, std::uint64_t before) const {
    const Vector2 size = pass.Target ? pass.Target->Size() : Screen::Size;
    std::uint64_t hash = MixBytes(before, &size, sizeof size);
    hash = MixBytes(hash, &pass.Background, sizeof pass.Background);
    // The atlas isn't named in the values of a draw, so it is taken into account for the pass as a
    // whole.
    hash = Mix(hash, LetterAtlas::Get().Round());
    for (std::uint32_t i = pass.FirstDraw; i < pass.FirstDraw + pass.DrawCount; ++i) {
      const DrawList::Draw& draw = _list->Draws[i];
      hash = MixRange(hash, _list->Matrices, draw.ToClip, 1);
      if (draw.Image) hash = Mix(hash, ContentOf(*draw.Image));
      if (draw.Material) {
        hash = Mix(hash, draw.Material->Shader->_number);
        for (const std::string& keyword : draw.Material->Keywords()) {
          hash = MixBytes(hash, keyword.data(), keyword.size());
        }
        // The frame number makes the hash differ from frame to frame, so the pass is drawn even
        // when nothing else has changed.
        if (draw.Material->Shader->IsMoving()) hash = Mix(hash, Time::FrameCount());
      }
      for (std::uint32_t v = draw.FirstValue; v < draw.FirstValue + draw.ValueCount; ++v) {
        const DrawList::Value& value = _list->Values[v];
        hash = MixBytes(Mix(hash, value.Name.Number()), &value.Number, sizeof value.Number);
        if (value.Texture) hash = Mix(hash, ContentOf(*value.Texture));
      }
      // First and Count mean bone rows for a mesh and quads otherwise. Quads 3 and 4, for example,
      // are a First of 3 and a Count of 2, which gives the vertices 12 to 19.
      if (draw.Mesh) {
        hash = MixRange(Mix(hash, draw.Mesh->_content), _list->Matrices, draw.ToWorld, 1);
        hash = MixRange(hash, _list->Bones, draw.First, draw.Count);
      } else {
        hash = MixRange(hash, _list->Vertices, 4 * std::size_t(draw.First), 4 * std::size_t(draw.Count));
      }
    }
    return hash;
  }

  // ---------------------------------------------------------------- carrying out

  void BindTarget(const RenderTexture* target) {
    if (!target) {
      glBindFramebuffer(GL_FRAMEBUFFER, 0);
      return;
    }
    GpuNames& names = target->_targetNames;
    if (names.Context != Context) {
      names.Context = Context;
      // Creates the colour texture and its storage, which must exist before it can be attached.
      NameOf(*target);
      glGenFramebuffers(1, &names.Names[0]);
      glBindFramebuffer(GL_FRAMEBUFFER, names.Names[0]);
      glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target->_names.Names[0], 0);
      // Overwrites a name from an earlier context, so that Release doesn't delete a renderbuffer
      // this target doesn't own.
      names.Names[1] = 0;
      if (target->HasDepth()) {
        glGenRenderbuffers(1, &names.Names[1]);
        glBindRenderbuffer(GL_RENDERBUFFER, names.Names[1]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT24, target->Width(), target->Height());
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, names.Names[1]);
      }
    }
    glBindFramebuffer(GL_FRAMEBUFFER, names.Names[0]);
  }

  void CarryOut(const DrawList::Pass& pass) {
    Upload();
    BindTarget(pass.Target.get());
    const Vector2 size = pass.Target ? pass.Target->Size() : Screen::Size;
    glViewport(0, 0, static_cast<GLsizei>(size.x), static_cast<GLsizei>(size.y));
    if (pass.ClearsColor || pass.ClearsDepth) {
      const Color& color = pass.Background;
      // Clearing obeys the depth mask, and the last draw may have switched it off.
      glDepthMask(GL_TRUE);
      // Multiplied by alpha like all colours here: 1, 0.5, 0 with an alpha of 0.5 becomes 0.5,
      // 0.25, 0, 0.5.
      glClearColor(color.r * color.a, color.g * color.a, color.b * color.a, color.a);
      glClear((pass.ClearsColor ? GL_COLOR_BUFFER_BIT : 0) | (pass.ClearsDepth ? GL_DEPTH_BUFFER_BIT : 0));
    }
    for (std::uint32_t i = pass.FirstDraw; i < pass.FirstDraw + pass.DrawCount; ++i)
      CarryOut(_list->Draws[i]);
    // Otherwise an index buffer bound later would be recorded in the last mesh's vertex array.
    glBindVertexArray(0);
    if (pass.Target && pass.Target->HasMipmaps) {
      glActiveTexture(GL_TEXTURE0);
      // Bound explicitly, since NameOf returns without binding when nothing has changed. The
      // smaller levels are made after the draws because they are computed from the finished
      // picture.
      glBindTexture(GL_TEXTURE_2D, NameOf(*pass.Target));
      glGenerateMipmap(GL_TEXTURE_2D);
    }
  }

  void CarryOut(const DrawList::Draw& draw) {
    // A mesh with bone rows needs the program that bends. Without a program this draw is left out
    // and the rest of the pass goes on.
    const Program* program = ProgramFor(draw.Material, draw.Mesh && draw.Count > 0);
    if (!program) return;
    const Shader* shader = draw.Material ? draw.Material->Shader.get() : nullptr;
    const Shader::Blend blend = shader ? shader->Blending() : Shader::Blend::Over;
    (blend == Shader::Blend::None ? glDisable : glEnable)(GL_BLEND);
    // The source isn't multiplied by its alpha again. Half-dense red, 0.5, 0, 0, 0.5, over white
    // gives a red of 0.5 + 0.5 = 1 and a green of 0 + 0.5 = 0.5.
    glBlendFunc(GL_ONE, blend == Shader::Blend::Add ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA);
    const bool hasDepth = shader ? shader->HasDepth() : draw.Mesh != nullptr;
    (hasDepth ? glEnable : glDisable)(GL_DEPTH_TEST);
    // Draws without depth leave the depth buffer as it is, so they don't hide what comes later.
    glDepthMask(hasDepth);

    glUseProgram(program->Name);
    glUniformMatrix4fv(program->ToClip, 1, GL_FALSE, &_list->Matrices[draw.ToClip][0][0]);
    const Matrix identity(1);
    glUniformMatrix4fv(program->ToWorld, 1, GL_FALSE,
                       draw.Mesh ? &_list->Matrices[draw.ToWorld][0][0] : &identity[0][0]);
    for (const Uniform& uniform : program->Uniforms) Set(uniform, draw);

    if (!draw.Mesh) {
      glBindVertexArray(_quads);
      // Six indexes of four bytes for a quad: a First of 3 starts at byte 3 * 6 * 4 = 72.
      glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(6 * draw.Count), GL_UNSIGNED_INT,
                     reinterpret_cast<void*>(std::size_t(draw.First) * 6 * sizeof(GLuint)));
      return;
    }
    Bind(*draw.Mesh);
    // Count is in rows, three for a bone, so 20 bones make 60. It must not exceed the length of
    // _boneRows, and rows beyond it keep what an earlier draw left there.
    if (draw.Count > 0) {
      // Always the whole block, as long as the shader declares it.
      std::copy_n(&_list->Bones[draw.First], draw.Count, _boneRows.begin());
      glBindBuffer(GL_UNIFORM_BUFFER, _bones);
      glBufferData(GL_UNIFORM_BUFFER, sizeof _boneRows, _boneRows.data(), GL_STREAM_DRAW);
      glBindBufferBase(GL_UNIFORM_BUFFER, 0, _bones);
    }
    glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(draw.Mesh->Triangles.size()), GL_UNSIGNED_INT, nullptr);
  }

  void Set(const Uniform& uniform, const DrawList::Draw& draw) {
    // Static, so that the search for their numbers happens once.
    static const Property time("_Time"), letters("Letters");
    const auto first = _list->Values.begin() + draw.FirstValue, last = first + draw.ValueCount;
    const auto found = std::find_if(first, last, [&](auto& value) { return value.Name == uniform.Name; });
    Color number = found == last ? Color(0) : found->Number;
    if (uniform.Type == GL_SAMPLER_2D) {
      // Has to come before NameOf and Bind, which bind to the active unit when they hand over
      // texels.
      glActiveTexture(GL_TEXTURE0 + uniform.Unit);
      if (uniform.Name == letters) return Bind(LetterAtlas::Get());
      const Texture* texture = found == last ? nullptr : found->Texture.get();
      // A texture set by name goes before the image of the draw. If there is neither, the white
      // texel leaves the colour it is multiplied with unchanged.
      if (!texture && uniform.Name == Property::MainTexture) texture = draw.Image;
      glBindTexture(GL_TEXTURE_2D, NameOf(texture ? *texture : _white));
      return;
    }
    // Replaces whatever value was set under this name.
    if (uniform.Name == time) number.x = static_cast<float>(Time::SinceStart());
    switch (uniform.Type) {
      case GL_FLOAT:
        return glUniform1f(uniform.Location, number.x);
      case GL_FLOAT_VEC2:
        return glUniform2f(uniform.Location, number.x, number.y);
      case GL_FLOAT_VEC3:
        return glUniform3f(uniform.Location, number.x, number.y, number.z);
      case GL_FLOAT_VEC4:
        return glUniform4f(uniform.Location, number.x, number.y, number.z, number.w);
      case GL_INT:
      case GL_BOOL:
        // Cuts off the fraction, so 2.9 arrives as 2.
        return glUniform1i(uniform.Location, static_cast<GLint>(number.x));
      default:
        return;
    }
  }

  // ---------------------------------------------------------------- handing over

  // The quads of the whole list, once it turns out that something is drawn.
  void Upload() {
    // Draw resets the flag, so this happens at most once for a list, and not at all when its
    // passes are skipped.
    if (std::exchange(_isUploaded, true) || _list->Vertices.empty()) return;
    glBindVertexArray(_quads);
    glBindBuffer(GL_ARRAY_BUFFER, _vertices);
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(_list->Vertices.size() * sizeof(DrawList::Vertex)),
                 _list->Vertices.data(), GL_STREAM_DRAW);
    const std::size_t quads = _list->Vertices.size() / 4;
    if (quads <= _indexedQuads) return;
    // Room to spare, so that a slowly growing list doesn't rebuild the indexes in each frame: 10
    // quads make 1024, 1500 make 3000. The pattern is the same for any list, so the buffer is kept
    // until more quads come.
    _indexedQuads = std::max<std::size_t>(2 * quads, 1024);
    std::vector<GLuint> indexes;
    indexes.reserve(6 * _indexedQuads);
    for (GLuint first = 0; first < 4 * _indexedQuads; first += 4) {
      // Two triangles that share the diagonal: the second quad gives 4, 5, 6 and 4, 6, 7.
      indexes.insert(indexes.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
    }
    glBufferData(GL_ELEMENT_ARRAY_BUFFER, static_cast<GLsizeiptr>(indexes.size() * sizeof(GLuint)),
                 indexes.data(), GL_STATIC_DRAW);
  }

  void Bind(const Mesh& mesh) {
    GpuNames& names = mesh._names;
    const bool isNew = names.Context != Context;
    if (isNew) {
      names.Context = Context;
      glGenVertexArrays(1, &names.Names[0]);
      glGenBuffers(2, &names.Names[1]);
    }
    glBindVertexArray(names.Names[0]);
    // In the same context the buffers are filled again only when the mesh's content number has
    // moved on.
    if (!isNew && mesh._uploaded == mesh._content) return;
    mesh._uploaded = mesh._content;

    const std::size_t count = mesh.Vertices.size();
    std::vector<char> bytes;
    glBindBuffer(GL_ARRAY_BUFFER, names.Names[1]);
    // One list after the other.
    const auto add = [&](GLuint place, const auto& list, GLint size, GLenum type) {
      // A list of another length counts as missing, and the shader gets the constant value
      // instead.
      if (list.size() != count) return glDisableVertexAttribArray(place);
      const auto* data = reinterpret_cast<const char*>(list.data());
      glEnableVertexAttribArray(place);
      // Where this list will begin in the buffer, so it must be read before the bytes are
      // appended. The buffer may be filled later, since OpenGL records just its name and the
      // offset.
      const auto* offset = reinterpret_cast<void*>(bytes.size());
      if (type == GL_FLOAT) {
        glVertexAttribPointer(place, size, type, GL_FALSE, sizeof list[0], offset);
      } else {
        // The shader takes the bones as uvec4, and the other call would deliver floats.
        glVertexAttribIPointer(place, size, type, sizeof list[0], offset);
      }
      bytes.insert(bytes.end(), data, data + count * sizeof list[0]);
    };
    add(Position, mesh.Vertices, 3, GL_FLOAT);
    add(Uv, mesh.TextureCoordinates, 3, GL_FLOAT);
    add(Normal, mesh.Normals, 3, GL_FLOAT);
    // Computed before the bone weights are added, while the end of the bytes is still the place
    // where they will begin.
    const std::size_t weights = bytes.size() + offsetof(BoneWeight, Weights);
    add(Bones, mesh.BoneWeights, 4, GL_UNSIGNED_SHORT);
    if (mesh.BoneWeights.size() == count) {
      glEnableVertexAttribArray(Weights);
      glVertexAttribPointer(Weights, 4, GL_FLOAT, GL_FALSE, sizeof(BoneWeight),
                            reinterpret_cast<void*>(weights));
    }
    glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(bytes.size()), bytes.data(), GL_STATIC_DRAW);
    // Recorded in the mesh's vertex array, which is still bound, so drawing needs no binding of
    // its own.
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, names.Names[2]);
    glBufferData(GL_ELEMENT_ARRAY_BUFFER,
                 static_cast<GLsizeiptr>(mesh.Triangles.size() * sizeof(std::uint32_t)),
                 mesh.Triangles.data(), GL_STATIC_DRAW);
  }

  // Hands over what has changed; the texture is bound then.
  GLuint NameOf(const Texture& texture) {
    auto& [name, look, unused] = texture._names.Names;
    const bool isNew = texture._names.Context != Context;
    if (isNew) {
      texture._names.Context = Context;
      glGenTextures(1, &name);
      // No look is 0, so a new texture gets past the early return and has its parameters set.
      look = 0;
    }
    const bool isTouched = texture._touchedFrom < texture._touchedTo;
    if (!isTouched && look == LookOf(texture)) return name;
    glBindTexture(GL_TEXTURE_2D, name);
    if (look != LookOf(texture)) {
      look = LookOf(texture);
      const GLint wrap = texture.Wrap == Wrap::Repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
      const GLint filter = texture.Filter == Filter::Point ? GL_NEAREST : GL_LINEAR;
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, filter);
      glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                      texture.HasMipmaps ? GL_LINEAR_MIPMAP_LINEAR : filter);
      // As far as the margins between shared pictures reach.
      if (texture.HasMipmaps) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 2);
    }
    const Picture& texels = texture.Texels();
    if (isNew) {
      // Without texels this only reserves the storage, as for a target that is drawn into later.
      glTexImage2D(GL_TEXTURE_2D, 0, texture.IsRedOnly() ? GL_R8 : GL_RGBA8, texture.Width(),
                   texture.Height(), 0, texture.IsRedOnly() ? GL_RED : GL_RGBA, GL_UNSIGNED_BYTE,
                   texels.Texels.empty() ? nullptr : texels.Texels.data());
    } else if (isTouched && !texels.Texels.empty()) {
      // The touched rows run from the first up to, but not including, the last: 8 to 12 hands over
      // four rows.
      const int from = texture._touchedFrom;
      glTexSubImage2D(GL_TEXTURE_2D, 0, 0, from, texture.Width(), texture._touchedTo - from, GL_RGBA,
                      GL_UNSIGNED_BYTE, &texels.At(0, from));
    }
    if (const auto* sheet = dynamic_cast<const PictureSheet*>(&texture)) {
      sheet->HandOver(isNew, [](int x, int y, const Picture& part) {
        glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, part.Width, part.Height, GL_RGBA, GL_UNSIGNED_BYTE,
                        part.Texels.data());
      });
    }
    texture._touchedFrom = texture._touchedTo = 0;
    // Comes last, because the smaller levels are computed from the texels handed over above, the
    // parts of a sheet included.
    if (texture.HasMipmaps && (isNew || isTouched)) glGenerateMipmap(GL_TEXTURE_2D);
    return name;
  }

  void Bind(const LetterAtlas& atlas) {
    const bool isNew = atlas._names.Context != Context;
    if (isNew) {
      atlas._names.Context = Context;
      glGenTextures(1, &atlas._names.Names[0]);
    }
    // Bound even when nothing has changed, unlike in NameOf, since Set relies on it.
    glBindTexture(GL_TEXTURE_2D, atlas._names.Names[0]);
    if (!isNew && atlas._touchedFrom >= atlas._touchedTo) return;
    constexpr int size = LetterAtlas::Size;
    // A texel is a single byte, and with the usual alignment of 4 OpenGL would expect padding
    // after rows of other lengths. The usual value is restored below for the other textures.
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    if (isNew) {
      glTexImage2D(GL_TEXTURE_2D, 0, GL_R8, size, size, 0, GL_RED, GL_UNSIGNED_BYTE, atlas._texels.data());
      for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
      for (const GLenum filter : {GL_TEXTURE_MAG_FILTER, GL_TEXTURE_MIN_FILTER})
        glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
    } else {
      const int from = atlas._touchedFrom;
      glTexSubImage2D(GL_TEXTURE_2D, 0, 0, from, size, atlas._touchedTo - from, GL_RED, GL_UNSIGNED_BYTE,
                      &atlas._texels[std::size_t(from) * size]);
    }
    glPixelStorei(GL_UNPACK_ALIGNMENT, 4);
    atlas._touchedFrom = atlas._touchedTo = 0;
  }

  // ---------------------------------------------------------------- programs

  // Null when the shader can't be compiled, which is said once.
  const Program* ProgramFor(const Material* material, bool bends) {
    const std::uint64_t shader = material ? material->Shader->_number : 0;
    // The plain shader counts as 0. Keywords are sorted, so the same set gives the same key in
    // whatever order it was switched on.
    std::uint64_t key = Mix(shader, bends);
    if (material) {
      for (const std::string& keyword : material->Keywords())
        key = MixBytes(key, keyword.data(), keyword.size());
    }
    // A failed program keeps its entry with a Name of 0, so it isn't compiled and reported again.
    // The pointers given out stay valid, because a map doesn't move its entries when others are
    // added.
    const auto [place, isNew] = _programs.try_emplace(key);
    if (isNew) place->second = Compile(material, bends);
    return place->second.Name ? &place->second : nullptr;
  }

  static Program Compile(const Material* material, bool bends) {
    // The version must stand at the very beginning of the source, so this head comes before
    // everything else.
    std::string head = "#version 300 es\nprecision highp float;\nprecision highp int;\n";
    // The ".0" makes it a float, as GLSL ES doesn't convert whole numbers by itself.
    head += "#define LETTERS_SIZE " + std::to_string(LetterAtlas::Size) + ".0\n";
    head += "#define LETTERS_SPREAD " + std::to_string(LetterAtlas::Spread) + ".0\n";
    if (bends) head += "#define BENDS\n";
    if (material) {
      for (const std::string& keyword : material->Keywords()) head += "#define " + keyword + "\n";
    }
    const std::string& own = material ? material->Shader->Source() : plainSource;
    const std::string name = material ? material->Shader->Name() : "the plain shader";

    Program program;
    const GLuint vertex = CompilePart(GL_VERTEX_SHADER, head + vertexSource, name);
    const GLuint pixel = CompilePart(GL_FRAGMENT_SHADER, head + pixelSource + own + mainSource, name);
    if (vertex && pixel) {
      program.Name = glCreateProgram();
      glAttachShader(program.Name, vertex);
      glAttachShader(program.Name, pixel);
      glLinkProgram(program.Name);
      GLint isLinked = 0;
      glGetProgramiv(program.Name, GL_LINK_STATUS, &isLinked);
      if (!isLinked) {
        char text[1024] = "";
        glGetProgramInfoLog(program.Name, sizeof text, nullptr, text);
        Log::Error("{0}: {1}", name, text);
        // Setting the name to 0 is what makes ProgramFor return null.
        glDeleteProgram(std::exchange(program.Name, 0));
      }
    }
    // The linked program keeps what it needs, and a part that failed is 0, which OpenGL ignores.
    glDeleteShader(vertex);
    glDeleteShader(pixel);
    if (program.Name) FindUniforms(program);
    return program;
  }

  static GLuint CompilePart(GLenum kind, const std::string& source, const std::string& name) {
    const GLuint shader = glCreateShader(kind);
    const char* const text = source.c_str();
    glShaderSource(shader, 1, &text, nullptr);
    glCompileShader(shader);
    GLint isCompiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (isCompiled) return shader;
    char log[1024] = "";
    glGetShaderInfoLog(shader, sizeof log, nullptr, log);
    Log::Error("{0}: {1}", name, log);
    glDeleteShader(shader);
    return 0;
  }

  static void FindUniforms(Program& program) {
    program.ToClip = glGetUniformLocation(program.Name, "ToClip");
    program.ToWorld = glGetUniformLocation(program.Name, "ToWorld");
    const GLuint bones = glGetUniformBlockIndex(program.Name, "BoneRows");
    // Place 0 is where CarryOut binds the bone rows. Without BENDS the block doesn't exist and the
    // index is invalid.
    if (bones != GL_INVALID_INDEX) glUniformBlockBinding(program.Name, bones, 0);
    // The units below are set in the program in use, so it must be this one.
    glUseProgram(program.Name);
    GLint count = 0, units = 0;
    glGetProgramiv(program.Name, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
      char name[128];
      GLint size = 0;
      GLenum type = 0;
      glGetActiveUniform(program.Name, i, sizeof name, nullptr, &size, &type, name);
      const GLint location = glGetUniformLocation(program.Name, name);
      // Members of a uniform block, such as the bone rows, are listed too but have no location.
      // The two matrices are set by CarryOut.
      if (location < 0 || location == program.ToClip || location == program.ToWorld) continue;
      // Samplers get units in the order in which they are listed, the first 0, the next 1, and
      // keep them for good, so Set just has to bind textures there.
      const GLint unit = type == GL_SAMPLER_2D ? units++ : 0;
      if (type == GL_SAMPLER_2D) glUniform1i(location, unit);
      program.Uniforms.push_back({Property(name), location, type, unit});
    }
  }

  const DrawList* _list = nullptr;
  bool _isUploaded = false;
  GLuint _quads = 0, _vertices = 0, _indexes = 0, _bones = 0;
  // How many quads the index buffer covers, which may be more than the current list has.
  std::size_t _indexedQuads = 0;
  std::array<Color, 3 * Mesh::MaxBones> _boneRows{};
  std::map<std::uint64_t, Program> _programs;
  Texture _white{Picture(1, 1, {255, 255, 255, 255})};
};

// Outlives everything that may still be released at the end of the program.
Gpu::Work& Gpu::Own() {
  static Work& work = *new Work;
  return work;
}

bool Gpu::IsOn() {
  return Own().IsOn;
}
bool Gpu::Start() {
  return Own().Start();
}
void Gpu::Stop() {
  Own().Stop();
}
bool Gpu::Draw(const DrawList& list) {
  return Own().Draw(list);
}
void Gpu::ForgetScreen() {
  Own().ScreenContent = 0;
}
Picture Gpu::Read(const RenderTexture* target) {
  return Own().Read(target);
}

GpuNames::~GpuNames() {
  // A Context of 0 means nothing was ever handed over, so there is nothing to release.
  if (Context != 0) Gpu::Own().Release(*this);
}

}  // namespace nimbrel::platform
