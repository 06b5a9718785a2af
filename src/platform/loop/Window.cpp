#include "platform/loop/Window.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <optional>
#include <string_view>
#include <thread>
#include <utility>

#include "platform/device/Device.h"
#include "platform/device/Log.h"
#include "platform/device/Screen.h"
#include "platform/draw/Drawing.h"
#include "platform/draw/Gpu.h"
#include "platform/input/Input.h"
#include "platform/loop/Engine.h"
#include "platform/text/Utf8.h"
#include "platform/ui/InputField.h"

namespace nimbrel::platform {
namespace {

SDL_Window* window = nullptr;
SDL_GLContext context = nullptr;
bool isWriting = false;  // since the last frame; on a phone this brings up the keyboard

// SDL counts from the upper left, in units that may be larger than a pixel.
Vector2 PixelAt(float x, float y) {
  int width = 1, height = 1;
  SDL_GetWindowSize(window, &width, &height);
  return Vector2(x / float(width), 1 - y / float(height)) * Screen::Size;
}

void Fit() {
  int width = 1, height = 1;
  SDL_GL_GetDrawableSize(window, &width, &height);
  float density = 0;
  if (SDL_GetDisplayDPI(std::max(SDL_GetWindowDisplayIndex(window), 0), &density, nullptr, nullptr) == 0 &&
      density > 0)
    Screen::Density = density;
  Screen::Resize(Vector2(width, height));
  Gpu::ForgetScreen();
}

std::optional<Key> LetterOf(SDL_Keycode key) {
  constexpr std::pair<SDL_Keycode, Key> letters[] = {{SDLK_e, Key::E}, {SDLK_j, Key::J}, {SDLK_k, Key::K},
                                                     {SDLK_l, Key::L}, {SDLK_q, Key::Q}, {SDLK_w, Key::W},
                                                     {SDLK_a, Key::A}, {SDLK_s, Key::S}, {SDLK_d, Key::D}};
  for (const auto& [code, letter] : letters) {
    if (code == key) return letter;
  }
  return std::nullopt;
}

void Press(SDL_Keycode key) {
  switch (key) {
    case SDLK_ESCAPE:
    case SDLK_AC_BACK:
      return Input::Press(Key::Escape);
    case SDLK_RETURN:
      if (const auto keyboard = ScreenKeyboard::Current()) keyboard->Submit();
      return Input::Press(Key::Return);
    case SDLK_BACKSPACE:
      if (const auto keyboard = ScreenKeyboard::Current()) EraseLast(keyboard->Text);
      return Input::Press(Key::Backspace);
    default:
      if (const auto letter = LetterOf(key)) Input::Press(*letter);
  }
}

void HandleEvent(const SDL_Event& event) {
  switch (event.type) {
    case SDL_QUIT:
    case SDL_APP_TERMINATING:
      return Engine::Quit();
    case SDL_APP_WILLENTERBACKGROUND:
      return Engine::Pause(true);
    case SDL_APP_DIDENTERFOREGROUND:
      return Engine::Pause(false);
    case SDL_WINDOWEVENT:
      if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED || event.window.event == SDL_WINDOWEVENT_EXPOSED)
        Fit();
      return;
    // Fingers come as such; what SDL makes of them for the mouse is left out.
    case SDL_MOUSEBUTTONDOWN:
      if (event.button.button == SDL_BUTTON_LEFT && event.button.which != SDL_TOUCH_MOUSEID)
        Input::Down(PixelAt(float(event.button.x), float(event.button.y)));
      return;
    case SDL_MOUSEBUTTONUP:
      if (event.button.button == SDL_BUTTON_LEFT && event.button.which != SDL_TOUCH_MOUSEID)
        Input::Up(PixelAt(float(event.button.x), float(event.button.y)));
      return;
    case SDL_MOUSEMOTION:
      if (event.motion.which != SDL_TOUCH_MOUSEID)
        Input::Move(PixelAt(float(event.motion.x), float(event.motion.y)));
      return;
    case SDL_FINGERDOWN:
    case SDL_FINGERUP:
    case SDL_FINGERMOTION: {
      const Vector2 at = Vector2(event.tfinger.x, 1 - event.tfinger.y) * Screen::Size;
      const int finger = 1 + static_cast<int>(event.tfinger.fingerId);
      if (event.type == SDL_FINGERMOTION) return Input::Move(at, finger);
      return event.type == SDL_FINGERDOWN ? Input::Down(at, finger) : Input::Up(at, finger);
    }
    case SDL_KEYDOWN:
      // Held, a key goes on erasing, and nothing else.
      if (event.key.repeat && event.key.keysym.sym != SDLK_BACKSPACE) return;
      return Press(event.key.keysym.sym);
    case SDL_KEYUP:
      if (const auto letter = LetterOf(event.key.keysym.sym)) Input::Release(*letter);
      return;
    case SDL_TEXTINPUT:
      if (const auto keyboard = ScreenKeyboard::Current())
        AddTyped(keyboard->Text, event.text.text, keyboard->CharacterLimit);
      return Input::Type(event.text.text);
    default:
      return;
  }
}

void FollowKeyboard() {
  // The one of a phone has a key that puts it away.
  if (isWriting && !SDL_IsTextInputActive()) {
    if (const auto keyboard = ScreenKeyboard::Current()) keyboard->Cancel();
    InputField::FocusOn(nullptr);
  }
  isWriting = ScreenKeyboard::IsVisible() || InputField::Focused();
  if (isWriting != (SDL_IsTextInputActive() == SDL_TRUE))
    isWriting ? SDL_StartTextInput() : SDL_StopTextInput();
}

}  // namespace

bool Window::Open(const Options& options) {
  if (window) return true;
  const auto fail = [](const char* what) {
    Log::Error("No window: {0}: {1}", what, SDL_GetError());
    Close();
    return false;
  };
  // Without a screen there is nothing to show, but still everything to draw.
  if (options.IsHidden) {
    SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // Nobody asks a hidden window for events, so a signal ends the program by itself.
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  }
  if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return fail("SDL_Init");
  // Without a screen SDL draws into memory, where nobody sees anything.
  if (!options.IsHidden && !SDL_GetHint(SDL_HINT_VIDEODRIVER) &&
      SDL_GetCurrentVideoDriver() == std::string_view("offscreen")) {
    SDL_SetError("there is no screen");
    return fail("SDL_Init");
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 16);
  // The driver stays loaded until the program ends, whatever windows come and go: not all of them clean up
  // after themselves.
  static const int isLoaded = SDL_GL_LoadLibrary(nullptr);
  if (isLoaded != 0) return fail("SDL_GL_LoadLibrary");
  const Uint32 shown = options.IsHidden ? SDL_WINDOW_HIDDEN : SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI;
  int width = options.Width, height = options.Height;
  // On a smaller screen its edges, and the buttons there, would be out of reach.
  if (SDL_Rect room; !options.IsHidden && SDL_GetDisplayUsableBounds(0, &room) == 0) {
    width = std::min(width, room.w);
    height = std::min(height, room.h);
  }
  window = SDL_CreateWindow(options.Title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width,
                            height, SDL_WINDOW_OPENGL | shown);
  if (!window) return fail("SDL_CreateWindow");
  context = SDL_GL_CreateContext(window);
  if (!context) return fail("OpenGL ES 3");
  SDL_GL_SetSwapInterval(options.IsHidden ? 0 : 1);
  if (!Gpu::Start()) return fail("the plain shader");
  Fit();
  Device::LinkOpener = [](const std::string& address) { SDL_OpenURL(address.c_str()); };
  return true;
}

bool Window::IsOpen() {
  return window != nullptr;
}

void Window::Close() {
  if (Gpu::IsOn()) Gpu::Stop();
  if (context) SDL_GL_DeleteContext(std::exchange(context, nullptr));
  if (window) SDL_DestroyWindow(std::exchange(window, nullptr));
  isWriting = false;
}

void Window::Frame(double seconds) {
  SDL_Event event;
  while (window && SDL_PollEvent(&event)) HandleEvent(event);
  if (window) FollowKeyboard();
  Engine::Tick(seconds);
  if (window && Drawing::HasChanged()) SDL_GL_SwapWindow(window);
}

void Window::Run() {
  using Clock = std::chrono::steady_clock;
  auto last = Clock::now(), next = last;
  while (!Engine::IsQuitting()) {
    const auto now = Clock::now();
    // After a stop of the whole program the game goes on where it was.
    Frame(std::min(std::chrono::duration<double>(now - last).count(), 0.25));
    last = now;
    (Screen::NeverSleeps ? SDL_DisableScreenSaver : SDL_EnableScreenSaver)();
    // What isn't shown doesn't wait for the screen. One late picture doesn't delay the next ones.
    const std::chrono::duration<double> length(1.0 / std::max(Screen::TargetFrameRate, 1));
    next += std::chrono::duration_cast<Clock::duration>(length);
    if (Clock::now() - next > length) next = Clock::now();
    std::this_thread::sleep_until(next);
  }
}

}  // namespace nimbrel::platform
